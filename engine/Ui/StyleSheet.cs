/*
 * Finds the rules that fit an element and lays their settings over one another, the weaker first.
 * The public constructor sorts by Selector.Weight, so a rule's number is also its rank, and the
 * private one files the numbers by class or kind. Apply gathers candidates from there and lets
 * Selector.Fits decide. Write keeps the sorted order, so Read need not sort again; the two must
 * change together.
 */
using System.Text;

namespace Pelmora.Engine.Ui;

/// The rules of a style sheet, checked and compiled in the build. The order of the rules is their order of rank.
public sealed class StyleSheet
{
    public const string FileEnding = ".style";

    const int Mark = 0x31535350;

    // Found by the first class that a rule asks for, else by the kind of element; plain loops, because this runs before the first frame.
    readonly StyleRule[] rules;
    readonly Dictionary<string, List<int>> byClass = [], byKind = [];

    /// <summary>
    /// OrderBy is stable: of two rules of equal weight the later one keeps the higher number and
    /// wins.
    /// </summary>
    public StyleSheet(IEnumerable<StyleRule> rules) : this([.. rules.OrderBy(rule => rule.Selector.Weight)]) { }

    StyleSheet(StyleRule[] ordered)
    {
        rules = ordered;
        for (var i = 0; i < rules.Length; i++)
        {
            var selector = rules[i].Selector;
            // A rule with two classes is filed under the first alone, so it is not found twice;
            // Fits checks the other.
            var (index, key) = selector.Classes.Length > 0 ? (byClass, selector.Classes[0]) : (byKind, selector.Kind);
            if (!index.TryGetValue(key, out var numbers)) index[key] = numbers = [];
            numbers.Add(i);
            // The selector's own states are left out, as they concern only the element itself.
            for (var up = selector.Above; up is not null; up = up.Above) StatesAbove |= up.States;
        }
    }

    public IReadOnlyList<StyleRule> Rules => rules;

    /// States that change the look of elements further down.
    internal ElementState StatesAbove { get; }

    /// Puts everything that holds for the element into `values`, the strongest last.
    internal void Apply(Element element, StyleValue[] values, List<int> scratch)
    {
        // The list belongs to the caller and is used again, so numbers from the last element must
        // go.
        scratch.Clear();
        if (byKind.TryGetValue("", out var some)) Collect(some, element, scratch);
        if (byKind.TryGetValue(element.Kind, out some)) Collect(some, element, scratch);
        for (var i = 0; i < element.Classes.Count; i++)
            if (byClass.TryGetValue(element.Classes[i], out some)) Collect(some, element, scratch);
        // Numbers come in the order of the lookups, not of rank. A rule with a name but no class
        // is found by kind, ahead of lighter class rules: 9, 4 must become 4, 9 for the heavier to
        // write last.
        scratch.Sort();
        foreach (var number in scratch)
            foreach (var setting in rules[number].Settings) values[(int)setting.Property] = setting.Value;
    }

    void Collect(List<int> numbers, Element element, List<int> found)
    {
        foreach (var number in numbers)
            if (rules[number].Selector.Fits(element)) found.Add(number);
    }

    /// <summary>
    /// Counts, properties, units and states take one byte each and must fit in it. Of a value only
    /// unit and bits are written, not its Thing.
    /// </summary>
    public void Write(Stream stream)
    {
        using var writer = new BinaryWriter(stream, Encoding.UTF8, leaveOpen: true);
        writer.Write(Mark);
        writer.Write(rules.Length);
        foreach (var rule in rules)
        {
            Write(writer, rule.Selector);
            writer.Write((byte)rule.Settings.Length);
            foreach (var (property, value) in rule.Settings)
            {
                writer.Write((byte)property);
                writer.Write((byte)value.Unit);
                writer.Write(value.Bits);
            }
        }
    }

    public static StyleSheet Load(string file)
    {
        using var stream = File.OpenRead(file);
        return Read(stream);
    }

    public static StyleSheet Read(Stream stream)
    {
        using var reader = new BinaryReader(stream, Encoding.UTF8, leaveOpen: true);
        if (reader.ReadInt32() != Mark) throw new InvalidDataException("This is no compiled style sheet.");
        var rules = new StyleRule[reader.ReadInt32()];
        for (var i = 0; i < rules.Length; i++)
        {
            var selector = ReadSelector(reader);
            var settings = new StyleSetting[reader.ReadByte()];
            for (var j = 0; j < settings.Length; j++)
                settings[j] = new((StyleProperty)reader.ReadByte(), new((StyleUnit)reader.ReadByte(), reader.ReadInt32()));
            rules[i] = new(selector, settings);
        }
        return new(rules);
    }

    static void Write(BinaryWriter writer, Selector selector)
    {
        writer.Write(selector.Kind);
        writer.Write(selector.Name);
        writer.Write((byte)selector.Classes.Length);
        foreach (var name in selector.Classes) writer.Write(name);
        writer.Write((byte)selector.States);
        // 0 ends the chain, 1 stands for anywhere above and 2 for directly above; after 1 and 2
        // the next selector follows.
        writer.Write((byte)(selector.Above is null ? 0 : selector.DirectlyAbove ? 2 : 1));
        if (selector.Above is not null) Write(writer, selector.Above);
    }

    static Selector ReadSelector(BinaryReader reader)
    {
        // Tuple parts are evaluated from left to right, which keeps to the order in which Write
        // put them.
        var (kind, name) = (reader.ReadString(), reader.ReadString());
        var classes = new string[reader.ReadByte()];
        for (var i = 0; i < classes.Length; i++) classes[i] = reader.ReadString();
        var states = (ElementState)reader.ReadByte();
        var above = reader.ReadByte();
        return new(kind, name, classes, states, above == 0 ? null : ReadSelector(reader), above == 2);
    }
}
