using System.Globalization;
using System.Text.RegularExpressions;
using ExCSS;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using StyleRule = Pelmora.Engine.Ui.StyleRule;
using StyleSheet = Pelmora.Engine.Ui.StyleSheet;

namespace Pelmora.Forge.Styles;

/// Checks a style sheet with everything that it imports, and makes the rules that the engine reads.
public sealed partial class StyleCompiler
{
    readonly List<(string File, string Text)> files = [];
    readonly Dictionary<string, string> variables = new(StringComparer.Ordinal);
    readonly List<StyleRule> rules = [];
    string place = "";

    /// `read` gives the text of a file; imported ones are named as the sheet names them.
    public static StyleSheet Compile(string file, Func<string, string> read)
    {
        var compiler = new StyleCompiler();
        compiler.Collect(file, read);
        foreach (var (name, text) in compiler.files) compiler.AddRules(name, text);
        return new(compiler.rules);
    }

    void Collect(string file, Func<string, string> read)
    {
        if (files.Exists(each => each.File == file)) return;
        var text = read(file);
        foreach (var node in Parse(text).Children)
            if (node is IImportRule import) Collect(import.Href, read);
            else if (node is IStyleRule { SelectorText: ":root" } root)
                foreach (var variable in root.Style.Declarations.Where(each => each.Name.StartsWith("--", StringComparison.Ordinal))) variables[variable.Name] = variable.Value;
        files.Add((file, text));
    }

    void AddRules(string file, string text)
    {
        place = file;
        foreach (var node in Parse(Variable().Replace(text, use => ValueOf(use.Groups[1].Value))).Children)
        {
            if (node is IImportRule) continue;
            if (node is not ExCSS.StyleRule rule) throw Error($"a sheet holds only rules and imports, no {node.GetType().Name}");
            place = $"{file}({rule.StylesheetText.Range.Start.Line})";
            var settings = new Dictionary<StyleProperty, StyleValue>();
            foreach (var declaration in rule.Style.Declarations)
                if (!declaration.Name.StartsWith("--", StringComparison.Ordinal)) Set(settings, declaration.Name, declaration.Value);
            if (settings.Count == 0) continue;
            var list = settings.Select(each => new StyleSetting(each.Key, each.Value)).ToArray();
            foreach (var selector in rule.SelectorText.Split(',')) rules.Add(new(ReadSelector(selector.Trim()), list));
        }
    }

    /// Variables can be made of others.
    string ValueOf(string name)
    {
        if (!variables.TryGetValue(name, out var value)) throw Error($"nobody sets {name}");
        return Variable().Replace(value, use => ValueOf(use.Groups[1].Value));
    }

    Selector ReadSelector(string text)
    {
        Selector? above = null;
        var directly = false;
        foreach (var part in Combinator().Replace(text, " > ").Split(' ', StringSplitOptions.RemoveEmptyEntries))
        {
            if (part == ">") { directly = true; continue; }
            var (kind, name, classes, states, length) = ("", "", new List<string>(), ElementState.None, 0);
            foreach (Capture piece in Piece().Matches(part))
            {
                length += piece.Length;
                var word = piece.Value.TrimStart('.', '#', ':');
                switch (part[piece.Index])
                {
                    case '.': classes.Add(word); break;
                    case '#': name = word; break;
                    case ':': states |= word == "root" ? 0 : Word<ElementState>(word); break;
                    default: kind = word; break;
                }
            }
            if (length != part.Length && part != "*") throw Error($"\"{text}\" is no selector of ours");
            above = new(kind, name, [.. classes], states, above, directly);
            directly = false;
        }
        return above ?? throw Error("a selector is missing");
    }

    void Set(Dictionary<StyleProperty, StyleValue> settings, string name, string value)
    {
        var words = value.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        if (words.Length == 0) throw Error($"{name} has no value");
        switch (name)
        {
            case "border-top-color" or "border-right-color" or "border-bottom-color" or "border-left-color":
                var colour = Colour(value);
                if (settings.TryGetValue(StyleProperty.BorderColor, out var before) && before != colour) throw Error("a border has the same colour on all sides");
                settings[StyleProperty.BorderColor] = colour;
                return;
            case "border-top-style" or "border-right-style" or "border-bottom-style" or "border-left-style" or "outline-style":
                return; // every line is solid
            case "text-outline":
                (settings[StyleProperty.TextOutlineWidth], settings[StyleProperty.TextOutlineColor]) = (Length(name, words[0]), Colour(string.Join(' ', words[1..])));
                return;
            case "translate":
                (settings[StyleProperty.TranslateX], settings[StyleProperty.TranslateY]) = (Length(name, words[0]), Length(name, words[^1]));
                return;
            case "backdrop-filter" when value.StartsWith("blur(", StringComparison.Ordinal):
                settings[StyleProperty.BackdropBlur] = Length(name, value[5..^1]);
                return;
            case "font-weight":
                settings[StyleProperty.FontWeight] = StyleValue.Of(value switch { "bold" => 700f, "normal" => 400f, _ => Number(name, value) });
                return;
        }
        if (!Enum.TryParse<StyleProperty>(name.Replace("-", ""), ignoreCase: true, out var property)) throw Error($"there is no property {name}");
        if (name.EndsWith("-radius", StringComparison.Ordinal)) value = words[0];
        settings[property] = StyleProperties.Keywords(property) is { } keywords ? StyleValue.Word(Word(keywords, value))
            : property is StyleProperty.BackgroundColor or StyleProperty.BackgroundTint or StyleProperty.OutlineColor or StyleProperty.Color ? Colour(value)
            : property is StyleProperty.FlexGrow or StyleProperty.FlexShrink or StyleProperty.Opacity ? StyleValue.Of(Number(name, value))
            : property is StyleProperty.LineHeight && char.IsDigit(value[^1]) ? StyleValue.Of(Number(name, value))
            : Length(name, value);
    }

    StyleValue Length(string name, string value) =>
        value is "auto" or "none" or "normal" ? StyleValue.Auto
        : value.EndsWith('%') ? StyleValue.Percent(Number(name, value[..^1]))
        : StyleValue.Pixels(Number(name, value.EndsWith("px", StringComparison.Ordinal) ? value[..^2] : value == "0" ? value : throw Error($"{name}: \"{value}\" is no length in px or %")));

    StyleValue Colour(string value)
    {
        if (value == "transparent") return StyleValue.Of(default(Color32));
        try
        {
            if (value.StartsWith('#')) return StyleValue.Of((Color32)Engine.Drawing.Color.FromHex(value));
            var parts = value[(value.IndexOf('(') + 1)..^1].Split(',');
            float Part(int at) => Number("colour", parts[at].Trim());
            if (value.StartsWith("rgb", StringComparison.Ordinal))
                return StyleValue.Of((Color32)new Engine.Drawing.Color(Part(0) / 255, Part(1) / 255, Part(2) / 255, parts.Length > 3 ? Part(3) : 1));
        }
        catch (Exception error) when (error is FormatException or ArgumentException or IndexOutOfRangeException) { }
        throw Error($"\"{value}\" is no colour");
    }

    float Number(string name, string value) =>
        float.TryParse(value, NumberStyles.Float, CultureInfo.InvariantCulture, out var number) ? number : throw Error($"{name}: \"{value}\" is no number");

    T Word<T>(string word) where T : struct, Enum => (T)Enum.ToObject(typeof(T), Word(typeof(T), word));

    int Word(Type words, string word) => Enum.TryParse(words, word.Replace("-", ""), ignoreCase: true, out var found) && !char.IsDigit(word[0])
        ? Convert.ToInt32(found, CultureInfo.InvariantCulture)
        : throw Error($"\"{word}\" is none of {string.Join(", ", Enum.GetNames(words))}");

    FormatException Error(string text) => new($"{place}: {text}");

    static Stylesheet Parse(string text) => new StylesheetParser(includeUnknownRules: true, includeUnknownDeclarations: true, tolerateInvalidSelectors: true, tolerateInvalidValues: true).Parse(text);

    [GeneratedRegex(@"var\((--[\w-]+)\)")]
    private static partial Regex Variable();

    [GeneratedRegex(@"\s*>\s*")]
    private static partial Regex Combinator();

    [GeneratedRegex(@"[.#:]?[A-Za-z_][\w-]*")]
    private static partial Regex Piece();
}
