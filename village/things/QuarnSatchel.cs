namespace Pelmora.Village;

/// Five pockets. A pocket that is emptied loses its kind, and if it was in hand, the hand is empty.
public sealed class QuarnSatchel
{
    public const int Size = 5;

    public readonly QuarnItem[] contents = new QuarnItem[Size];
    public readonly int[] counts = new int[Size];

    /// The pocket in hand, -1 for none.
    public int Active { get; set; } = -1;

    public QuarnItem Equipped => Item(Active);

    public static bool Valid(int pocket) => pocket is >= 0 and < Size;

    public static int Limit(QuarnItem kind) => ItemFacts.Of(kind).Stack;

    public QuarnItem Item(int pocket) => Valid(pocket) ? contents[pocket] : QuarnItem.None;
    public int Count(int pocket) => Valid(pocket) ? counts[pocket] : 0;

    /// For snapshots, which finish with `RestoreSelection`: only then is the hand in order again.
    public void RestorePocket(int pocket, QuarnItem kind, int amount)
    {
        if (!Valid(pocket)) return;
        contents[pocket] = amount <= 0 ? QuarnItem.None : kind;
        counts[pocket] = Math.Min(Math.Max(0, amount), Limit(kind));
    }

    public void RestoreSelection(int pocket) => Active = Count(pocket) >= 1 ? pocket : -1;

    public void Stow() => Active = -1;

    /// Selecting what is in hand puts it away.
    public void Select(int pocket) => Active = Count(pocket) < 1 || pocket == Active ? -1 : pocket;

    public void SelectNext()
    {
        for (var i = 1; i <= Size; i++)
        {
            var candidate = (i + Active) % Size;
            if (Count(candidate) < 1) continue;
            Active = candidate;
            return;
        }
        Active = -1;
    }

    /// Tops up pockets of the same kind, then fills empty ones; returns how many found room.
    public int Add(QuarnItem kind, int quantity)
    {
        if (kind == QuarnItem.None || quantity <= 0) return 0;
        var left = quantity;
        for (var i = 0; i < Size && left > 0; i++)
            if (contents[i] == kind) left -= Put(i, kind, left);
        for (var i = 0; i < Size && left > 0; i++)
            if (counts[i] == 0) left -= Put(i, kind, left);
        return quantity - left;
    }

    public void CopyFrom(QuarnSatchel source)
    {
        source.contents.CopyTo(contents, 0);
        source.counts.CopyTo(counts, 0);
        Active = source.Active;
    }

    public int RoomFor(QuarnItem kind)
    {
        if (kind == QuarnItem.None) return 0;
        var room = 0;
        for (var i = 0; i < Size; i++)
            if (counts[i] == 0 || contents[i] == kind) room += Limit(kind) - counts[i];
        return room;
    }

    public bool CanAdd(QuarnItem kind) => RoomFor(kind) > 0;

    public int Total(QuarnItem kind)
    {
        var total = 0;
        for (var i = 0; i < Size; i++)
            if (contents[i] == kind) total += counts[i];
        return total;
    }

    public int RemoveAt(int pocket, int wanted)
    {
        if (!Valid(pocket) || wanted <= 0) return 0;
        var removed = Math.Min(wanted, counts[pocket]);
        counts[pocket] -= removed;
        if (counts[pocket] == 0)
        {
            contents[pocket] = QuarnItem.None;
            if (pocket == Active) Active = -1;
        }
        return removed;
    }

    /// All or nothing; what is in hand goes first.
    public bool Take(QuarnItem kind, int wanted)
    {
        if (kind == QuarnItem.None || wanted < 1 || Total(kind) < wanted) return false;
        if (Equipped == kind) wanted -= RemoveAt(Active, wanted);
        for (var i = 0; i < Size && wanted > 0; i++)
            if (contents[i] == kind) wanted -= RemoveAt(i, wanted);
        return true;
    }

    /// Merges into a pocket of the same kind that has room, else exchanges; what is in hand stays in hand.
    public void Move(int from, int to)
    {
        if (from == to || !Valid(from) || !Valid(to) || counts[from] == 0) return;
        var kind = contents[from];
        if (kind == contents[to] && counts[to] < Limit(kind))
        {
            var held = Active == from;
            counts[to] += RemoveAt(from, Math.Min(counts[from], Limit(kind) - counts[to]));
            if (held && counts[from] == 0) Active = to;
            return;
        }
        (contents[from], contents[to]) = (contents[to], contents[from]);
        (counts[from], counts[to]) = (counts[to], counts[from]);
        if (Active == from) Active = to;
        else if (Active == to) Active = from;
    }

    int Put(int pocket, QuarnItem kind, int quantity)
    {
        var put = Math.Min(quantity, Limit(kind) - counts[pocket]);
        contents[pocket] = kind;
        counts[pocket] += put;
        return put;
    }
}
