/*
 * Shows who drives the character and lets the player change it through a modal card. Each update
 * looks up the controller if it has none, builds the row once the HUD layer exists, and moves it
 * to the place the controller names. The texts are written only when mode or state differ from
 * those last shown, and a choice on the card goes to the controller's SetMode.
 */
using Pelmora.Engine;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// The small switch in the corner: who drives my character, and does it work.
public sealed class ControlModeView : Component
{
    HobrinControlController? controller;
    Element? root;
    Button toggle = null!;
    Label status = null!;
    (HobrinControlMode Mode, string State)? shown;

    protected override void OnUpdate()
    {
        controller ??= App.Scenes.First<HobrinControlController>();
        // Build does nothing while there is no HUD layer, so it is tried again on each update
        // until root is set.
        if (root is null) Build();
        if (root is null) return;
        PelmoraUI.Show(root, controller is { HasControlledCharacter: true });
        if (controller?.SwitchPlace is { } place && place != root.Parent) Move(place);
        // shown starts as null, which equals no pair, so the first pass with a controller fills
        // the empty button and label.
        if (controller is null || shown == (controller.Mode, controller.DisplayState)) return;
        shown = (controller.Mode, controller.DisplayState);
        toggle.Text = controller.Mode == HobrinControlMode.Runtime ? "HOBRIN Runtime ▾" : "Human ▾";
        status.Text = controller.DisplayState;
    }

    protected override void OnDestroy() => root?.Remove();

    void Build()
    {
        if (PelmoraUI.HudLayer is not { } layer) return;
        root = PelmoraUI.Element("row", layer);
        (root.Style.Right, root.Style.Top) = (16, 66);
        root.Style.Position = Position.Absolute;
        toggle = PelmoraUI.Button("", Choose, "quiet", root);
        status = PelmoraUI.Text("", "muted", root);
    }

    /// A meeting covers the corner, so the switch goes with it.
    void Move(Element place)
    {
        place.Add(root!);
        root!.Style.Position = place == PelmoraUI.HudLayer ? Position.Absolute : Position.Relative;
    }

    void Choose()
    {
        if (controller is null || PelmoraUI.OpenModal("Choose local control") is not { } card) return;
        PelmoraUI.Show(PelmoraUI.Text(controller.DisplayDetail, "muted", card), controller.DisplayDetail.Length > 0);
        PelmoraUI.Text("Human uses this keyboard. HOBRIN Runtime connects to your separately launched local agent.", "body", card);
        PelmoraUI.Button("Human", () => Take(HobrinControlMode.Human), "primary", card);
        PelmoraUI.Button("HOBRIN Runtime", () => Take(HobrinControlMode.Runtime), "", card);
    }

    void Take(HobrinControlMode mode)
    {
        // The card opens only when Choose has found a controller, which is why it is taken as
        // present here.
        controller!.SetMode(mode);
        PelmoraUI.CloseModal();
    }
}
