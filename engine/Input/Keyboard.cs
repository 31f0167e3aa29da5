using System.Collections;
using Pelmora.Engine.Drawing;

namespace Pelmora.Engine.Input;

/// The keys as they are in this frame. Whoever presses them, a person, a test or other code, is seen from the next frame on.
public sealed class Keyboard
{
    readonly BitArray held = new(256), pressed = new(256), released = new(256);
    Action<char>? typists;

    /// The devices that this keyboard belongs to collect what happens.
    internal List<InputEvent> Coming { get; set; } = [];

    public Modifiers Modifiers =>
        (Held(Key.LeftShift) || Held(Key.RightShift) ? Modifiers.Shift : 0) | (Held(Key.LeftControl) || Held(Key.RightControl) ? Modifiers.Control : 0)
        | (Held(Key.LeftAlt) || Held(Key.RightAlt) ? Modifiers.Alt : 0) | (Held(Key.LeftCommand) || Held(Key.RightCommand) ? Modifiers.Command : 0);

    /// What an input method is composing; empty when it is not.
    public string Composition { get; private set; } = "";

    /// Where the caret of the focused text field stands, in screen pixels from the bottom; none without such a field.
    /// Only while there is one, or somebody types, do input methods work: else they would swallow the keys of a walk.
    public Rect? Caret { get; set; }

    public event Action<string>? CompositionChanged;
    public event Action<string>? TextCommitted;

    internal bool WantsText => Caret is not null || typists is not null;

    public bool Held(Key key) => Knows(key) && held[(int)key];

    /// Went down in this frame; the repetition of a held key does not count.
    public bool Pressed(Key key) => Knows(key) && pressed[(int)key];
    public bool Released(Key key) => Knows(key) && released[(int)key];

    /// The capital on the same key of an English keyboard. Whoever types a code shouldn't have to think of his Russian layout.
    public static char Latin(char capital)
    {
        const string russian = "ЙЦУКЕНГШЩЗФЫВАПРОЛДЯЧСМИТЬ", english = "QWERTYUIOPASDFGHJKLZXCVBNM";
        return russian.IndexOf(capital) is >= 0 and var at ? english[at] : capital;
    }

    /// Hands every typed character to `typist` until the result is disposed.
    public IDisposable Type(Action<char> typist)
    {
        typists += typist;
        return new Typing(this, typist);
    }

    public void Press(Key key, char letter = '\0') => Add(new(InputKind.KeyDown) { Key = key, Letter = letter == '\0' ? LetterOf(key) : letter });
    public void Release(Key key) => Add(new(InputKind.KeyUp) { Key = key, Letter = LetterOf(key) });

    /// Text as it arrives from keys or an input method.
    public void Write(string text) => Add(new(InputKind.Text) { Text = text });
    public void Compose(string text, int caret = 0) => Add(new(InputKind.Composition) { Text = text, Caret = caret });

    internal void Add(InputEvent happened) => Coming.Add(happened);

    internal void BeginFrame()
    {
        pressed.SetAll(false);
        released.SetAll(false);
    }

    internal void Take(in InputEvent happened, Log log)
    {
        switch (happened.Kind)
        {
            case InputKind.KeyDown when Knows(happened.Key):
                if (!held[(int)happened.Key]) pressed[(int)happened.Key] = true;
                held[(int)happened.Key] = true;
                break;
            case InputKind.KeyUp when Knows(happened.Key):
                if (held[(int)happened.Key]) released[(int)happened.Key] = true;
                held[(int)happened.Key] = false;
                break;
            case InputKind.Composition: Tell(log, Composition = happened.Text, CompositionChanged); break;
            case InputKind.Text:
                Composition = "";
                foreach (var letter in happened.Text) log.Tell(typists, typist => typist(letter));
                Tell(log, happened.Text, TextCommitted);
                break;
        }
    }

    static void Tell(Log log, string text, Action<string>? listeners) => log.Tell(listeners, listener => listener(text));

    static bool Knows(Key key) => key is > 0 and < (Key)256;
    static char LetterOf(Key key) => key is >= Key.A and <= Key.Z ? (char)('a' + (key - Key.A)) : '\0';

    sealed class Typing(Keyboard keyboard, Action<char> typist) : IDisposable
    {
        public void Dispose() => keyboard.typists -= typist;
    }
}
