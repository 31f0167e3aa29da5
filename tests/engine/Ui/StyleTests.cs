/*
 * Checks the style sheet from its text to the styles that elements end up with. Show compiles a
 * text, sets it on a small tree and updates that once; the tests then read Resolved, which holds
 * the outcome of rules, inherited values and what code has set. Other tests cover the messages for
 * faulty sheets and the way of a compiled sheet through bytes and back.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;
using Pelmora.Forge.Styles;

namespace Pelmora.Engine.Ui;

public sealed class StyleTests
{
    /// The width of the inner element, "b" of kind "button" named "x" in an "a", decides which rule won.
    [Theory]
    [InlineData(".b { width: 1px } .b { width: 2px }", 2)]
    [InlineData("#x { width: 1px } .b { width: 2px }", 1)]
    [InlineData(".a .b { width: 1px } .b { width: 2px }", 1)]
    [InlineData(".b { width: 1px } button { width: 2px }", 1)]
    [InlineData(".b { width: 1px } .a > button { width: 2px } .top > button { width: 3px }", 2)]
    [InlineData(".top .a .b { width: 1px } .b.c { width: 2px }", 1)]
    [InlineData(".b { width: 1px } .b:hover { width: 2px } .b:disabled { width: 3px }", 1)]
    [InlineData(":root { --w: 4px; --v: var(--w) } .b, .c { width: var(--v) }", 4)]
    public void TheHeavierRuleWinsAndOfEqualOnesTheLater(string css, float width)
    {
        // Weight goes before order. ".a > button" has a class and a kind, so it beats the single
        // class ".b", while ".top > button" does not match at all, as the button's parent is "a":
        // the width is 2. Likewise the three classes of ".top .a .b" beat the two of ".b.c".
        var (tree, inner) = Show(css);
        Assert.Equal(width, inner.Resolved.Width.Value);
        Assert.Equal(width, tree.StyleSheet!.Rules.Count > 0 ? inner.WorldRect.Width : 0);
    }

    [Fact]
    public void StatesCountAtOnceAndFurtherDown()
    {
        var (_, inner) = Show(".b:disabled { width: 1px } .a:checked > .b { height: 2px } .b { width: 5px; height: 5px }");
        // No Update follows the changes of state: Resolved must be right when it is next read,
        // also for a child whose own state was not touched.
        inner.Parent!.SetState(ElementState.Checked, true);
        Assert.Equal(2, inner.Resolved.Height.Value);
        // Disabling the parent makes the child match ":disabled" as well, and that rule outweighs
        // the plain ".b" although it stands first.
        inner.Parent.Enabled = false;
        Assert.Equal(1, inner.Resolved.Width.Value);
        inner.Parent.Enabled = true;
        Assert.Equal(5, inner.Resolved.Width.Value);
    }

    [Fact]
    public void WhatCodeSetsWinsReadsBackAtOnceAndCanBeGivenBack()
    {
        var (_, inner) = Show(".b { width: 5px; display: none } .a { color: #FF0000; font-size: 20px }");
        inner.Style.Display = Display.Flex;
        inner.Style.Left = 12.5f;
        Assert.Equal((Display.Flex, 12.5f), (inner.Resolved.Display, inner.Style.Left.Value));
        // The inner element has no rule for these two; they come down from "a".
        Assert.Equal(((Color)new Color32(255, 0, 0), 20f), (inner.Resolved.Color, inner.Resolved.FontSize));
        // Clearing gives the property back to the sheet, whose value had only been covered.
        inner.Style.Clear(StyleProperty.Display);
        Assert.Equal(Display.None, inner.Resolved.Display);
        // Resolved is for reading; values are set through Style.
        Assert.Throws<InvalidOperationException>(() => inner.Resolved.Width = 3);
    }

    [Theory]
    [InlineData(".a { widht: 3px }", "widht")]
    [InlineData(".a { width: wide }", "wide")]
    [InlineData(".a { width: 3em }", "3em")]
    [InlineData(".a { display: block }", "block")]
    [InlineData(".a { color: #12 }", "#12")]
    [InlineData(".a { color: var(--nobody) }", "--nobody")]
    [InlineData(".a:visited { width: 1px }", "visited")]
    [InlineData("\n\n.a { width: 1px }\n.b[x] { width: 1px }", "sheet.css(4)")]
    [InlineData("@media print { .a { width: 1px } }", "rules")]
    public void MistakesAreNamed(string css, string named) =>
        Assert.Contains(named, Assert.Throws<FormatException>(() => StyleCompiler.Compile("sheet.css", _ => css)).Message, StringComparison.Ordinal);

    [Fact]
    public void CompiledSheetSaysTheSame()
    {
        using var bytes = new MemoryStream();
        Controls.Sheet.Write(bytes);
        // Writing leaves the position at the end, where nothing would be left to read.
        bytes.Position = 0;
        var read = StyleSheet.Read(bytes);
        Assert.Equal(Controls.Sheet.Rules.Select(Text), read.Rules.Select(Text));
        Assert.Throws<InvalidDataException>(() => StyleSheet.Read(new MemoryStream(new byte[16])));

        static string Text(StyleRule rule) => $"{Name(rule.Selector)} {string.Join(';', rule.Settings)}";
        // Goes up through Above to the outermost selector first, so the text tells the whole chain
        // with its links, names, classes and states. Rules read back are other objects and are
        // therefore compared by this text.
        static string Name(Selector? selector) => selector is null ? "" : $"{Name(selector.Above)}{selector.DirectlyAbove} {selector.Kind}#{selector.Name}.{string.Join('.', selector.Classes)}:{selector.States}";
    }

    /// <summary>
    /// Builds root "top", in it "a", in that the button "x". The loader returns the css for
    /// whatever name is asked, and the Update at the end gives WorldRect its values.
    /// </summary>
    static (ElementTree Tree, Element Inner) Show(string css)
    {
        var tree = new ElementTree(new Fonts()) { StyleSheet = StyleCompiler.Compile("sheet.css", _ => css) };
        tree.Root.Classes.Add("top");
        var outer = new Element("a");
        var inner = new Button("", null, "b  c") { Name = "x" };
        inner.Style.AlignSelf = Align.FlexStart;
        outer.Add(inner);
        tree.Root.Add(outer);
        tree.Update(0);
        return (tree, inner);
    }
}
