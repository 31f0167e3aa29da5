/*
 * Works drop-downs, sliders, toggles and scroll views as a user would, by pointer, wheel and keys
 * sent to one ElementTree, and checks their value, focus and place. Add hangs a control under the
 * root and updates the tree, because the pointer places come from WorldRect, which layout fills.
 * Click presses and releases at the middle of an element. The tests reach the parts of a control
 * by their index among its Children, so a changed order of parts breaks them.
 */
using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Engine.Text;

namespace Pelmora.Engine.Ui;

public sealed class ControlTests
{
    readonly ElementTree tree = new(new Fonts()) { Size = new(800, 600), StyleSheet = Controls.Sheet };

    /// A screen can be hidden while its list is open: when a match begins, for instance.
    [Theory]
    [InlineData(true), InlineData(false)]
    public void AnOpenListClosesWhenItsOwnerCanNoLongerBeUsed(bool hidden)
    {
        var (screen, choice) = (new Element(), new DropDown("Mode", ["a", "b"], "a"));
        tree.Root.Add(screen);
        screen.Add(choice);
        tree.Update(0);
        choice.Open();
        tree.Update(0.1);
        Assert.True(choice.IsOpen);
        // The screen around the drop-down is changed, not the drop-down itself: it has to notice
        // what befalls its ancestors.
        if (hidden) screen.Style.Display = Display.None;
        else screen.Enabled = false;
        tree.Update(0.2);
        Assert.False(choice.IsOpen);
        Assert.Null(tree.Focused);
        // An open list is the last child of the root, so the screen being last again shows that
        // the list is gone from the tree.
        Assert.Same(screen, tree.Root.Children[^1]);
    }

    [Fact]
    public void SliderFollowsPointerKeysAndNumber()
    {
        var slider = Add(new Slider("Effects", 0, 1, 0.5f));
        var number = (TextField)slider.Children[^1];
        var track = slider.Children[1].WorldRect;
        // A press on the track sets the value at once: a quarter of the way from 0 to 1 is 0.25.
        tree.PointerDown(new(track.X + track.Width / 4, track.Center.Y));
        Assert.Equal(0.25f, slider.Value, 2);
        // The drag goes on outside the track, here 50 past its end and at the top of the tree, and
        // the value stops at 1.
        tree.PointerMove(new(track.EndX + 50, 0));
        tree.PointerUp(new(track.EndX + 50, 0));
        Assert.Equal((1f, "1"), (slider.Value, number.Value));

        number.Focus();
        // An arrow key in the number field moves the slider by a step, here 0.05 down from 1.
        tree.KeyDown(Key.Down);
        Assert.Equal((0.95f, "0.95"), (slider.Value, number.Value));
        // Marks all four characters of "0.95", so that typing replaces them. A comma serves as the
        // decimal point.
        number.Select(0, 4);
        tree.Type("0,4");
        Assert.Equal(0.4f, slider.Value);
        // "0,4x" is no number, so the slider keeps 0.4; the field shows the value again once it
        // loses the focus.
        tree.Type("x");
        Assert.Equal(0.4f, slider.Value);
        tree.Focus(null);
        Assert.Equal("0.4", number.Value);
        // Values set by code are held to the range as well: 7 becomes 1.
        slider.SetSilently(7);
        Assert.Equal(1, slider.Value);
    }

    /// The slider for the interface scale moves under the hand that drags it.
    [Fact]
    public void SliderThatScalesItsOwnInterfaceStaysWithTheHand()
    {
        var slider = Add(new Slider("Interface scale", 0.85f, 1.25f, 1));
        // Each new value scales the tree and so moves the very track that is being dragged.
        slider.Changed += value => tree.Scale = value;
        var (track, pixels) = (slider.Children[1].WorldRect, new List<float>());
        tree.PointerDown(track.Center);
        for (var x = 0f; x <= 60; x += 10)
        {
            // The hand moves in pixels, but the tree wants its own units, hence the division by
            // the scale of the moment. Pressing the middle gives 1.05, halfway from 0.85 to 1.25,
            // so at x = 0 the hand is at the track's centre times 1.05.
            tree.PointerMove(new Vector2(track.Center.X * 1.05f + x, track.Center.Y) / tree.Scale);
            tree.Update(x);
            pixels.Add(slider.Value);
        }
        // The hand only goes right, so a value that fell would mean that the slider jumps back and
        // forth.
        Assert.Equal(pixels.Order(), pixels);
        Assert.InRange(slider.Value, 1.05f, 1.15f);
    }

    [Fact]
    public void ToggleSwitchesByPointerAndKey()
    {
        var toggle = Add(new Toggle("Reduced motion"));
        var seen = new List<bool>();
        toggle.Changed += seen.Add;
        Click(toggle);
        tree.KeyDown(Key.Space);
        tree.KeyDown(Key.Space, repeated: true);
        toggle.SetSilently(true);
        // The click gives true and Space false; the repeated key does nothing, and SetSilently
        // checks the toggle without raising Changed.
        Assert.Equal([true, false], seen);
        Assert.Equal(ElementState.Checked, toggle.State & ElementState.Checked);
    }

    [Fact]
    public void DropDownIsChosenByKeysOrPointerAndItsListHoldsTheFocus()
    {
        var mode = Add(new DropDown("Mode", ["Social Deduction · 4–6", "Sandbox / Investigation", "Third"], "Sandbox / Investigation"));
        mode.Focus();
        tree.KeyDown(Key.Enter);
        Assert.True(mode.IsOpen && tree.Focused!.Classes.Has(DropDown.ListClass));
        // The mark starts at the current choice, 1. The first Down takes it to 2, the last, and
        // the second leaves it there.
        tree.KeyDown(Key.Down);
        tree.KeyDown(Key.Down);
        tree.KeyDown(Key.Enter);
        Assert.Equal(("Third", false, 2), (mode.Value, mode.IsOpen, mode.Index));
        Assert.True(mode.HasFocus);

        Click(mode);
        // The list has no place until the tree is laid out with it, and the click below needs one.
        tree.Update(1);
        var list = tree.Root.Children[^1];
        Assert.InRange(list.WorldRect.EndY, mode.WorldRect.EndY, 600);
        Click(((ScrollView)list.Children[0]).Content.Children[0]);
        Assert.Equal(("Social Deduction · 4–6", false), (mode.Value, mode.IsOpen));

        // What is marked stays so when others come or go above it.
        mode.Open();
        // Moves the mark from 0 to 1, "Sandbox / Investigation". The new choices put that at 2 and
        // "Social Deduction" at 1, so a mark kept by index would choose wrongly.
        tree.KeyDown(Key.Down);
        mode.Choices = ["New", "Social Deduction · 4–6", "Sandbox / Investigation"];
        tree.KeyDown(Key.Enter);
        Assert.Equal("Sandbox / Investigation", mode.Value);

        mode.Open();
        tree.KeyDown(Key.Escape);
        Assert.False(mode.IsOpen);
        mode.Open();
        // The list hangs under the root, not under its owner, so it has to be taken away when the
        // owner goes.
        mode.Remove();
        Assert.DoesNotContain(tree.Root.Children, child => child.Classes.Has(DropDown.ListClass));
        Assert.Null(tree.Focused);
    }

    [Fact]
    public void ListScrollsByWheelKeysBarAndFocus()
    {
        var view = Add(new ScrollView());
        view.Style.Height = 100;
        for (var i = 0; i < 30; i++) view.Add(new Button("Join " + i));
        tree.Update(0);
        Assert.True(view.HighValue > 900);
        tree.Wheel(view.WorldRect.Center, -120);
        var notch = view.Value;
        Assert.InRange(notch, 20, 90);
        view.Focus();
        tree.KeyDown(Key.End);
        Assert.Equal(view.HighValue, view.Value);
        tree.KeyDown(Key.Home);
        Assert.Equal(0, view.Value);

        // Focus alone must scroll the button wholly into view.
        view.Content.Children[20].Focus();
        var button = view.Content.Children[20].WorldRect;
        Assert.InRange(button.Y, view.WorldRect.Y, view.WorldRect.EndY - button.Height);

        var bar = view.Children[1].WorldRect;
        tree.PointerDown(new(bar.Center.X, bar.EndY - 1));
        tree.PointerUp(new(bar.Center.X, bar.EndY - 1));
        Assert.True(view.Value > 0.9f * view.HighValue);

        // At the very end, new content makes the range longer but must not move what is seen.
        view.Value = view.HighValue;
        view.Add(new Button("late"));
        var before = view.Value;
        tree.Update(1);
        Assert.Equal(before, view.Value);
        Assert.True(view.HighValue > before);
        view.Clear();
        tree.Update(2);
        Assert.Equal((0, 0), (view.Value, view.HighValue));
    }

    /// The inner list takes the wheel as long as it can, then the outer one.
    [Fact]
    public void ListInAListHandsOnWhatItCannotUse()
    {
        var outer = Add(new ScrollView());
        var inner = new ScrollView();
        (outer.Style.Height, inner.Style.Height) = (200, 100);
        outer.Add(inner);
        for (var i = 0; i < 10; i++) outer.Add(new Button("outer"));
        for (var i = 0; i < 4; i++) inner.Add(new Button("inner"));
        tree.Update(0);
        // The pointer is 10 below the top of the outer list, where the inner one lies as its first
        // child. Three notches are more than the inner list can use, and the rest moves the outer.
        for (var i = 0; i < 3; i++) tree.Wheel(outer.WorldRect.Center with { Y = outer.WorldRect.Y + 10 }, -120);
        Assert.Equal(inner.HighValue, inner.Value);
        Assert.True(outer.Value > 0);
    }

    void Click(Element element)
    {
        tree.PointerDown(element.WorldRect.Center);
        tree.PointerUp(element.WorldRect.Center);
    }

    T Add<T>(T element) where T : Element
    {
        tree.Root.Add(element);
        tree.Update(0);
        return element;
    }
}
