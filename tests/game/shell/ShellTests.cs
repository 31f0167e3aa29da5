using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

public class ShellTests
{
    [Theory]
    [InlineData(true, "--no-graphics")]
    [InlineData(true, "--batch")]
    [InlineData(false, "--batch", "--no-graphics")]
    [InlineData(false, "--batch", "--ui-compat-probe", "folder")]
    [InlineData(true, "--batch", "--ui-compat-probe")]
    public void ExistsWhereSomebodyCouldSeeIt(bool there, params string[] arguments)
    {
        using var test = new ShellApp("{}", arguments);
        test.App.Start("Empty");
        test.App.Do(() =>
        {
            Assert.Equal(there, PelmoraUI.instance is not null);
            Assert.Equal(there, PelmoraUI.HudLayer is not null);
            Assert.Equal(there, PelmoraUI.OpenModal("Question") is not null);
            Assert.Equal(there, PelmoraUI.InputCaptured);
            // Everything else works on all the same.
            PelmoraUI.Toast("A message");
            PelmoraUI.Settings();
            PelmoraUI.CloseModal();
            var panel = PelmoraUI.Panel("Crew", "", PelmoraUI.HudLayer);
            PelmoraUI.WorldLabel(PelmoraUI.Text("<b>Ada</b>", "", panel), default, 80);
            PelmoraUI.Show(panel, false);
        });
        Assert.Equal("", test.Log);
    }

    [Fact]
    public void OneDialogHoldsTheKeyboardAndGivesItBack()
    {
        using var test = ShellApp.Started();
        var escapes = 0;
        var (before, first, second) = test.App.Do(() =>
        {
            PelmoraUI.EscapeRequested += () => escapes++;
            var before = PelmoraUI.Button("Behind", null, "", PelmoraUI.ScreenLayer);
            before.Focus();
            PelmoraUI.OpenModal("First");
            var card = PelmoraUI.OpenModal("Second");
            return (before, PelmoraUI.Button("One", null, "", card), PelmoraUI.Field("Two", null, _ => { }, 9, card));
        });
        test.Tick();
        Assert.Single(ShellApp.All<Label>(test.Panel.Root), label => label.Text is "First" or "Second");

        var focus = new List<Element?> { test.Panel.Focused };
        foreach (var keys in (Key[][])[[Key.Tab], [Key.Tab], [Key.Tab], [Key.LeftShift, Key.Tab]])
        {
            test.Press(keys);
            focus.Add(test.Panel.Focused);
        }
        var close = test.Find<Button>("Close");
        Assert.Equal([close, first, second, close, second], focus);

        test.App.Input.Keyboard!.Compose("に");
        test.Press(Key.Escape);
        Assert.True(test.App.Do(() => PelmoraUI.IMEComposing && PelmoraUI.InputCaptured));
        test.App.Input.Keyboard.Write("二");
        test.App.Input.Keyboard.Press(Key.Escape);
        test.Tick();
        Assert.Equal((before, 0, true), (test.Panel.Focused, escapes, test.App.Do(() => PelmoraUI.ModalJustClosed)));
        Assert.False(test.App.Do(() => PelmoraUI.InputCaptured));

        test.App.Input.Keyboard.Release(Key.Escape);
        test.Press(Key.Escape);
        Assert.Equal((test.Panel.Root, 1, false), (test.Panel.Focused, escapes, test.App.Do(() => PelmoraUI.ModalJustClosed)));
    }

    [Fact]
    public void WhatIsHiddenTakesNoKeys()
    {
        using var test = ShellApp.Started();
        var panel = test.App.Do(() => PelmoraUI.Panel("Chat", "", PelmoraUI.HudLayer));
        var field = test.App.Do(() => PelmoraUI.Field("Message", "", _ => { }, 9, panel));
        field.Focus();
        Assert.True(test.App.Do(() => PelmoraUI.InputCaptured));
        test.App.Do(() => PelmoraUI.Show(panel, false));
        Assert.Same(test.Panel.Root, test.Panel.Focused);
        Assert.False(test.App.Do(() => PelmoraUI.InputCaptured));
    }

    [Fact]
    public void AnOpenListClosesBeforeItsDialog()
    {
        using var test = ShellApp.Started();
        test.App.Do(PelmoraUI.Settings);
        test.Tick();
        var list = test.Find<DropDown>("Resolution");
        list.Open();
        Assert.True(test.App.Do(() => PelmoraUI.InputCaptured));
        test.Press(Key.Escape);
        Assert.Equal((false, true), (list.IsOpen, list.HasFocus));
        test.Press(Key.Escape);
        Assert.False(list.Attached);
    }

    [Fact]
    public void AMessageStaysForFourSeconds()
    {
        using var test = ShellApp.Started();
        test.App.Do(() => PelmoraUI.Toast("first"));
        test.Tick(3);
        test.App.Do(() => PelmoraUI.Toast("second"));
        var toast = test.Find<Label>("second");
        test.Tick(3.9);
        Assert.True(toast.Displayed);
        test.Tick(0.2);
        Assert.False(toast.Displayed);
    }

    [Theory]
    [InlineData(0, 0, 0, true)]
    [InlineData(0, 0, -20, false)]
    [InlineData(-9, 0, 0, false)]
    [InlineData(9, 0, 0, false)]
    [InlineData(0, -5.1f, 0, false)]
    [InlineData(0, 5.1f, 0, false)]
    public void LabelsHangAboveTheirPointOfTheWorld(float x, float y, float z, bool seen)
    {
        using var test = ShellApp.Started("""{"Pelmora.UIScale":1.25}""");
        var eye = test.App.Scenes.Active!.Create("Camera");
        eye.Position = new(0, 0, -10);
        eye.Add<Camera>(camera => (camera.IsMain, camera.Size) = (true, 5));
        var label = test.App.Do(() => PelmoraUI.Text("Cooling", "", PelmoraUI.WorldLayer));
        test.App.Do(() => PelmoraUI.WorldLabel(label, new(x, y, z), 100));
        test.Tick();
        Assert.Equal(seen, label.Displayed);
        if (seen) Assert.Equal((512 - 50, 288 - 12, 100), (label.WorldRect.X, label.WorldRect.Y, label.WorldRect.Width));
    }
}
