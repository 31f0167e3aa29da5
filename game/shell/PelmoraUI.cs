using System.Numerics;
using Pelmora.Engine.Ui;

namespace Pelmora.Shell;

/// The interface that lies over every scene of a client. While there is none, nothing takes the keyboard away
/// from the game, and nobody finds a layer to put labels on.
public static class PelmoraUI
{
    public static bool InputCaptured => false;
    public static bool ReducedMotion => false;
    public static Element? WorldLayer => null;

    public static Label Text(string value, string classes, Element? parent)
    {
        var label = new Label(value, classes);
        parent?.Add(label);
        return label;
    }

    public static void Show(Element? element, bool shown)
    {
        if (element is not null) element.Style.Display = shown ? Display.Flex : Display.None;
    }

    /// Places the label above a point of the world.
    public static void WorldLabel(Label label, Vector3 position, float width) => Show(label, false);
}
