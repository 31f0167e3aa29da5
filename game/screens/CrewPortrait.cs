using System.Numerics;
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Ui;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// The crew on paper: everybody as the others know them from the room, in dyed cloth and with the mark on the chest. The dead lie.
static class CrewPortrait
{
    /// What a figure takes of the width, as a share of the height. Who lies is drawn a little smaller to fit in.
    const float Slot = 0.72f, Smaller = 0.72f;

    /// How much of the figure a bust shows, from the top and of the width.
    const float Shoulders = 0.47f, Brim = 0.7f;

    static readonly Color shadow = new Color32(64, 114, 102, 180);

    /// Rims: who the viewer is, and who was an impostor.
    public static readonly Color Self = new Color32(241, 231, 211), Ember = new Color32(224, 105, 74);

    /// How wide a rim is, and out of how many figures it is laid.
    const float Rim = 2;
    const int RimSteps = 12;

    /// Paints the figure at the left edge of an element, as high as its content: a shadow, if the player never met that person.
    /// Who has left is not there.
    public static void Show(Element element, string id, SocialLife life, Color? rim = null)
    {
        if (life is SocialLife.Ejected or SocialLife.Disconnected) return;
        int? dress = SocialAvatarArt.TryCosmetic(id, out var index) ? index : null;
        element.Paint = painter => Draw(painter, dress, life == SocialLife.Dead, painter.Height, rim);
    }

    static void Draw(Painter painter, int? dress, bool lies, float height, Color? rim)
    {
        if (AtmosphericArtCatalog.Load() is not { } art) return;
        var (painted, cloth, hat) = art.Portrait(lies ? "Lying" : "Standing");
        var scale = height / painted.Rect.Height * (lies ? Smaller : 1);
        var size = new Vector2(painted.Rect.Width, painted.Rect.Height) * scale;
        var area = new Rect((Slot * height - size.X) / 2, height - size.Y, size.X, size.Y);
        if (rim is { } color)
            for (var i = 0; i < RimSteps; i++)
            {
                var (sine, cosine) = MathF.SinCos(MathF.Tau * i / RimSteps);
                painter.Silhouette(painted, area with { X = area.X + Rim * cosine, Y = area.Y + Rim * sine }, color);
            }
        // Through a shadow its rim would shine.
        painter.Image(painted, area, dress is not null ? Color.White : rim is null ? shadow : shadow.WithAlpha(1));
        if (dress is not { } index) return;
        painter.Image(cloth, area, SocialAvatarArt.Fabric(index));
        painter.Image(hat, area, SocialAvatarArt.Hat(index));

        var (mark, (at, worn)) = (art.identityMarks[Math.Clamp(index, 0, art.identityMarks.Length - 1)], lies ? CrewFigure.Fallen : CrewFigure.Upright);
        var unit = painted.PixelsPerUnit * scale;
        var middle = new Vector2(area.X, area.EndY) + (painted.PivotPixels * scale + at * unit) * new Vector2(1, -1);
        var side = mark.Size.X * worn * unit;
        painter.Image(mark, new(middle.X - side / 2, middle.Y - side / 2, side, side), Color.White);
    }

    /// Head and hat alone, for small places: a shadow, if the player never met that person. What is long past is drawn faintly.
    public static void DrawBust(Painter painter, int? dress, float height, bool faint)
    {
        if (AtmosphericArtCatalog.Load() is not { } art) return;
        var (painted, cloth, hat) = art.Portrait("Standing");
        var whole = painted.Rect;
        var upper = new Rect(whole.X + whole.Width * (1 - Brim) / 2, whole.Y + whole.Height * (1 - Shoulders), whole.Width * Brim, whole.Height * Shoulders);
        var area = new Rect(0, 0, upper.Width * height / upper.Height, height);
        var strength = faint ? 0.45f : 1;
        painter.Image(new(painted.Texture, upper, default), area, dress is null ? shadow : Color.White.WithAlpha(strength));
        if (dress is not { } index) return;
        painter.Image(new(cloth.Texture, upper, default), area, SocialAvatarArt.Fabric(index).WithAlpha(strength));
        painter.Image(new(hat.Texture, upper, default), area, SocialAvatarArt.Hat(index).WithAlpha(strength));
    }
}
