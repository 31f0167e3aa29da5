namespace Pelmora.Engine.Drawing;

/// The pictures of one state, shown one after the other for the same time each, again and again.
public sealed record SpriteSequence(Sprite[] Sprites, float SpritesPerSecond)
{
    public float Length => Sprites.Length / SpritesPerSecond;
}

/// Sequences by the full names of their states, such as "Base Layer.Walk_Down".
public sealed class SpriteFrames
{
    readonly Dictionary<string, SpriteSequence> states = new(StringComparer.Ordinal);

    public SpriteSequence this[string state] { get => states[state]; set => states[state] = value; }
    public SpriteSequence? Find(string state) => states.GetValueOrDefault(state);
}

/// Shows the frames of a state on the sprite renderer beside it. The sprite changes after the updates and before the late updates.
public sealed class SpriteAnimator : Component
{
    SpriteRenderer? shown;
    SpriteFrames? frames;
    double share;

    /// Another set goes on with the same state at the same share of its cycle.
    public SpriteFrames? Frames
    {
        get => frames;
        set
        {
            frames = value;
            Display();
        }
    }

    /// The state last played, whether the frames know it or not.
    public string State { get; private set; } = "";

    /// How far the cycle has come, from 0 to 1.
    public float Share => (float)share;

    public float Speed { get; set; } = 1;

    public void Play(string state, float share = 0)
    {
        State = state;
        this.share = Fraction(share);
        Display();
    }

    protected internal override void OnEnable() => App.Graphics.Show(this);
    protected internal override void OnDisable() => App.Graphics.Hide(this);

    internal void Advance(double seconds)
    {
        if (frames?.Find(State) is not { } sequence) return;
        share = Fraction(share + seconds * Speed / sequence.Length);
        Display();
    }

    void Display()
    {
        if (frames?.Find(State) is not { Sprites.Length: > 0 } sequence) return;
        if (shown is not { Exists: true }) shown = SceneObject.Get<SpriteRenderer>();
        if (shown is not null) shown.Sprite = sequence.Sprites[Math.Min((int)(share * sequence.Sprites.Length), sequence.Sprites.Length - 1)];
    }

    static double Fraction(double value) => double.IsFinite(value) ? value - Math.Floor(value) : 0;
}
