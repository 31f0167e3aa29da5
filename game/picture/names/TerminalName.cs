/*
 * Shows the terminal's name in each late update while a local NetworkCooperation owner exists,
 * hides it otherwise, and removes the label when the component is disabled.
 */
using Pelmora.Engine;

namespace Pelmora.Game;

/// Writes a terminal's name above it, for whoever plays here.
sealed class TerminalName : Component
{
    readonly ThingName name = new(200);
    SandboxTerminal terminal = null!;

    protected override void OnWake() => terminal = SceneObject.Get<SandboxTerminal>()!;

    protected override void OnLateUpdate()
    {
        if (NetworkCooperation.LocalOwner is null) name.Hide();
        else name.Show(terminal.DisplayName, SceneObject);
    }

    protected override void OnDisable() => name.Remove();
}
