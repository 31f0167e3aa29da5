/*
 * Walks an ElementTree from the root and draws each element before its children, so that children
 * and later siblings lie on top. The outer Draw stores canvas, scale and opacity in fields that
 * the other methods read; elements call back into Text, Rectangle, Pill and Clip from their own
 * Draw while this runs. One paint and two round shapes serve all steps: each Fill or Round
 * overwrites what the last one set, so a result must be used before the next call. Coordinates are
 * the interface's, and the canvas scales them to pixels.
 */
using Pelmora.Engine.Drawing;
using Pelmora.Engine.Text;
using SkiaSharp;

namespace Pelmora.Engine.Ui;

/// Draws a tree of elements on any canvas of Skia's: in memory or through GL, it is the same code. It keeps its tools, so a frame in
/// which nothing changed allocates nothing.
sealed class UiPainter : IDisposable
{
    readonly SKPaint paint = new() { IsAntialias = true };
    /// <summary>
    /// Two shapes, because a border of unequal widths needs its outer and inner edge at the same
    /// time.
    /// </summary>
    readonly SKRoundRect outer = new(), inner = new();
    readonly SKPoint[] radii = new SKPoint[4];
    SKCanvas canvas = null!;
    float scale, opacity;
    SKImageFilter? blur;
    /// <summary>
    /// The radius that `blur` was made for; a different one makes Blur build a new filter.
    /// </summary>
    float blurred;

    public void Draw(ElementTree tree, SKCanvas target)
    {
        (canvas, scale, opacity) = (target, tree.Scale, 1);
        canvas.Save();
        canvas.Scale(scale);
        // The tree's size is in pixels, the clip in interface units: 1920 pixels at scale 2 are
        // 960.
        Draw(tree.Root, 0, 0, new(0, 0, tree.Size.X / scale, tree.Size.Y / scale));
        canvas.Restore();
    }

    void Draw(Element element, float x, float y, SKRect clip)
    {
        var (style, box) = (element.Now, element.Box);
        // Either case leaves out the children as well, whereas a hidden Visibility leaves out only
        // the element itself.
        if (style.Display == Display.None || style.Opacity <= 0) return;
        (x, y) = (x + box.X + style.TranslateX, y + box.Y + style.TranslateY);
        var area = Snap(x, y, box.Width, box.Height);
        var before = opacity;
        // Opacities multiply on the way down: 0.5 within 0.5 draws at 0.25. The old value comes
        // back at the end, for the siblings.
        opacity *= style.Opacity;
        // An element outside the clip still has its children visited, since they may lie outside
        // its box.
        if (area.IntersectsWith(clip) && style.Visibility == Visibility.Visible) DrawSelf(element, style, area, x, y);
        if (element.Children.Count > 0)
        {
            var cuts = style.Overflow == Overflow.Hidden;
            if (cuts)
            {
                area.Left += style.BorderLeftWidth;
                area.Top += style.BorderTopWidth;
                area.Right -= style.BorderRightWidth;
                area.Bottom -= style.BorderBottomWidth;
                // The clip is a copy, so narrowing it concerns only this element's descendants. It
                // serves to skip what can't be seen; the canvas does the cutting.
                clip.Intersect(area);
                canvas.Save();
                if (style.BorderTopLeftRadius > 0) canvas.ClipRoundRect(Round(inner, area, style, style.BorderTopWidth), antialias: true);
                else canvas.ClipRect(area);
            }
            if (!cuts || !clip.IsEmpty)
                for (var i = 0; i < element.Children.Count; i++) Draw(element.Children[i], x, y, clip);
            if (cuts) canvas.Restore();
        }
        opacity = before;
    }

    /// <summary>
    /// The order is the stacking: blurred backdrop, colour, image, border, outline, painted
    /// picture, and the element's own drawing on top.
    /// </summary>
    void DrawSelf(Element element, Style style, SKRect area, float x, float y)
    {
        if (style.BackdropBlur > 0) Blur(style, area);
        if (style.BackgroundColor.Alpha > 0) canvas.DrawRoundRect(Round(outer, area, style), Fill(style.BackgroundColor));
        if (style.BackgroundImage is { } image) Image(image, style, area);
        if (style.BorderColor.Alpha > 0) Border(style, area);
        if (style.OutlineWidth > 0) Outline(style, area);
        var content = element.ContentRect;
        if (element.Painted(content.Width, content.Height) is { } picture)
        {
            // A picture has its colours recorded already, so Fill can't fade them. Below full
            // opacity it goes into a layer that is put down with a white paint carrying the alpha.
            canvas.Save();
            canvas.Translate(x + content.X, y + content.Y);
            // No larger than the element: one over the whole screen would cost more than all that is drawn in it.
            if (opacity < 1) canvas.SaveLayer(SKRect.Create(-content.X, -content.Y, element.Box.Width, element.Box.Height), Fill(Color.White));
            canvas.DrawPicture(picture);
            if (opacity < 1) canvas.Restore();
            canvas.Restore();
        }
        element.Draw(this, content with { X = x + content.X, Y = y + content.Y });
    }

    /// `area` says where the first line begins and how wide the text may be.
    public void Text(TextBlock text, Rect area, Style style, float align)
    {
        if (style.TextOutlineWidth > 0)
        {
            // A stroke lies half on each side of the letter's edge, so double the width leaves the
            // full width outside. The fill drawn afterwards covers the inner half.
            var outline = Fill(style.TextOutlineColor);
            (outline.Style, outline.StrokeWidth, outline.StrokeJoin) = (SKPaintStyle.Stroke, style.TextOutlineWidth * 2, SKStrokeJoin.Round);
            text.Draw(canvas, area.X, area.Y, area.Width, align, outline);
        }
        text.Draw(canvas, area.X, area.Y, area.Width, align, Fill(style.Color));
    }

    public void Rectangle(Rect area, Color color) => canvas.DrawRect(Snap(area.X, area.Y, area.Width, area.Height), Fill(color));

    /// A bar with round ends.
    public void Pill(Rect area, Color color)
    {
        // Half the shorter side: a bar of 100 by 20 gets a radius of 10.
        var radius = Math.Min(area.Width, area.Height) / 2;
        canvas.DrawRoundRect(area.X, area.Y, area.Width, area.Height, radius, radius, Fill(color));
    }

    /// <summary>
    /// Each call needs an EndClip, or the clip stays on for whatever is drawn next.
    /// </summary>
    public void Clip(Rect area)
    {
        canvas.Save();
        canvas.ClipRect(Snap(area.X, area.Y, area.Width, area.Height));
    }

    public void EndClip() => canvas.Restore();

    public static SKColor Of(Color color)
    {
        Color32 bytes = color;
        return new(bytes.Red, bytes.Green, bytes.Blue, bytes.Alpha);
    }

    /// Where a sprite lies in its texture, as Skia counts: from the top.
    public static SKRect PartOf(Sprite image) => new(image.Rect.X, image.Texture.Height - image.Rect.EndY, image.Rect.EndX, image.Texture.Height - image.Rect.Y);

    public void Dispose()
    {
        paint.Dispose();
        blur?.Dispose();
        outer.Dispose();
        inner.Dispose();
    }

    /// On whole pixels of the screen, so that thin lines stay sharp at every scale.
    SKRect Snap(float x, float y, float width, float height) =>
        new(MathF.Round(x * scale) / scale, MathF.Round(y * scale) / scale, MathF.Round((x + width) * scale) / scale, MathF.Round((y + height) * scale) / scale);

    /// <summary>
    /// Sets only style and colour, with the current opacity multiplied into the alpha. Stroke
    /// width, join and colour filter stay as they were, so a caller that strokes sets them after
    /// this call.
    /// </summary>
    SKPaint Fill(Color color)
    {
        (paint.Style, paint.Color) = (SKPaintStyle.Fill, Of(color with { Alpha = color.Alpha * opacity }));
        return paint;
    }

    SKRoundRect Round(SKRoundRect shape, SKRect area, Style style, float inset = 0)
    {
        // No radius exceeds half the shorter side, and an inset makes it smaller: 8 with an inset
        // of 2 gives 6. The lower bound of 0 matters because Math.Clamp throws when its maximum
        // lies below its minimum.
        var most = Math.Max(0, Math.Min(area.Width, area.Height) / 2);
        // Skia expects the corners clockwise from the top left.
        radii[0] = Corner(style.BorderTopLeftRadius);
        radii[1] = Corner(style.BorderTopRightRadius);
        radii[2] = Corner(style.BorderBottomRightRadius);
        radii[3] = Corner(style.BorderBottomLeftRadius);
        shape.SetRectRadii(area, radii);
        return shape;

        SKPoint Corner(float radius)
        {
            radius = Math.Clamp(radius - inset, 0, most);
            return new(radius, radius);
        }
    }

    /// A line around the element that takes no room; it lies inside, where no parent can cut it off.
    void Outline(Style style, SKRect area)
    {
        var width = Whole(style.OutlineWidth);
        // An element too small to hold the line on both sides gets none.
        if (Math.Min(area.Width, area.Height) > width * 2) Ring(style, area, width, style.OutlineColor);
    }

    /// A line of one width. As a stroke it costs a tenth of what the difference of two shapes does.
    void Ring(Style style, SKRect area, float width, Color color)
    {
        var line = Fill(color);
        (line.Style, line.StrokeWidth, line.StrokeJoin) = (SKPaintStyle.Stroke, width, SKStrokeJoin.Miter);
        // The stroke is centred on its path, so the path moves in by half the width: a line of 2
        // runs 1 inside the edge and covers 0 to 2.
        canvas.DrawRoundRect(Round(outer, SKRect.Inflate(area, -width / 2, -width / 2), style, width / 2), line);
    }

    void Border(Style style, SKRect area)
    {
        var (left, top, right, bottom) = (Whole(style.BorderLeftWidth), Whole(style.BorderTopWidth), Whole(style.BorderRightWidth), Whole(style.BorderBottomWidth));
        if (left + top + right + bottom <= 0) return;
        var within = new SKRect(area.Left + left, area.Top + top, area.Right - right, area.Bottom - bottom);
        // Borders that together are wider or higher than the element leave no inner shape to
        // subtract.
        if (within.Width < 0 || within.Height < 0) return;
        if (left == top && left == right && left == bottom)
        {
            Ring(style, area, left, style.BorderColor);
            return;
        }
        canvas.DrawRoundRectDifference(Round(outer, area, style), Round(inner, within, style, Math.Max(left, top)), Fill(style.BorderColor));
    }

    /// At least one pixel of the screen, and only whole ones.
    float Whole(float width) => width <= 0 ? 0 : Math.Max(1, MathF.Round(width * scale)) / scale;

    void Blur(Style style, SKRect area)
    {
        if (blurred != style.BackdropBlur)
        {
            blur?.Dispose();
            blur = SKImageFilter.CreateBlur(style.BackdropBlur, style.BackdropBlur, SKShaderTileMode.Clamp);
            blurred = style.BackdropBlur;
        }
        canvas.Save();
        canvas.ClipRoundRect(Round(outer, area, style), antialias: true);
        // The layer starts out as the blurred canvas beneath it, and nothing is drawn into it. The
        // first Restore puts it down, the second drops the clip.
        canvas.SaveLayer(new SKCanvasSaveLayerRec { Bounds = area, Backdrop = blur });
        canvas.Restore();
        canvas.Restore();
    }

    void Image(Sprite image, Style style, SKRect area)
    {
        var source = PartOf(image);
        var (across, down) = (area.Width / source.Width, area.Height / source.Height);
        // An image of 200 by 100 in an area of 100 by 100 has the ratios 0.5 and 1. Contain takes
        // 0.5 and gives 100 by 50, Cover takes 1 and lets the clip cut the sides. 0 stretches it
        // over the area.
        var share = style.BackgroundSize switch { ImageFit.Contain => Math.Min(across, down), ImageFit.Cover => Math.Max(across, down), _ => 0 };
        var target = share == 0 ? area : SKRect.Create(area.MidX - source.Width * share / 2, area.MidY - source.Height * share / 2, source.Width * share, source.Height * share);
        canvas.Save();
        canvas.ClipRoundRect(Round(outer, area, style), antialias: true);
        var tint = Fill(style.BackgroundTint);
        // Drawing an image takes only the alpha from the paint's colour, so the tint needs a
        // filter that multiplies. White would change nothing.
        using var filter = style.BackgroundTint == Color.White ? null : SKColorFilter.CreateBlendMode(Of(style.BackgroundTint), SKBlendMode.Modulate);
        tint.ColorFilter = filter;
        canvas.DrawImage(image.Texture.Image, source, target, new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear), tint);
        // The paint is shared and the filter is disposed on return, so it must not stay attached.
        tint.ColorFilter = null;
        canvas.Restore();
    }
}
