namespace Pelmora.Game;

/// Places up to eight name labels so that none covers another: each keeps its place or moves up or down by whole labels.
public static class NameplateLayoutRules
{
    public const int Capacity = 8;
    public const float Width = 88;
    public const float Height = 22;
    public const float Gap = 2;

    static readonly float[] Offsets = [0, -24, 24, -48, 48, -72, 72, -96, 96, -120, 120, -144, 144, -168, 168];

    public struct Entry
    {
        /// The smaller one chooses first.
        public ulong Id;

        /// The caller's own index; the entries change their order.
        public int SourceIndex;
        public float X, Y;
        public bool Placed;
    }

    public static void Arrange(Entry[]? entries, int count, float width, float height)
    {
        if (entries is null || count is < 0 or > Capacity || entries.Length < count) throw new ArgumentOutOfRangeException(nameof(count));
        for (var i = 0; i < count; i++) entries[i].Placed = false;
        if (!float.IsFinite(width) || !float.IsFinite(height) || width < Width || height < Height) return;

        SortById(entries, count);
        for (var i = 0; i < count; i++)
        {
            ref var entry = ref entries[i];
            if (!float.IsFinite(entry.X) || !float.IsFinite(entry.Y)) continue;
            var x = Math.Clamp(entry.X, 0, width - Width);
            var top = Math.Clamp(entry.Y, 0, height - Height);
            foreach (var offset in Offsets)
            {
                var y = top + offset;
                if (y < 0 || y + Height > height || Covered(entries, i, x, y)) continue;
                (entry.X, entry.Y, entry.Placed) = (x, y, true);
                break;
            }
        }
    }

    static bool Covered(Entry[] entries, int before, float x, float y)
    {
        for (var i = 0; i < before; i++)
        {
            ref var other = ref entries[i];
            if (other.Placed && Math.Abs(x - other.X) < Width + Gap && Math.Abs(y - other.Y) < Height + Gap) return true;
        }
        return false;
    }

    /// By insertion: equal ids keep their order, and nothing is allocated.
    static void SortById(Entry[] entries, int count)
    {
        for (var i = 1; i < count; i++)
        {
            var moved = entries[i];
            var at = i;
            for (; at > 0 && entries[at - 1].Id > moved.Id; at--) entries[at] = entries[at - 1];
            entries[at] = moved;
        }
    }
}
