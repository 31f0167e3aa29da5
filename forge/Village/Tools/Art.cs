namespace Pelmora.Forge.Village;

/// Drawings written as text. A block starts with one header for each drawing, "name:pivotX,pivotY", its rows follow,
/// drawings side by side with spaces between them. Letters are inks; digits are dyes that the caller chooses.
sealed class Art
{
    readonly string[] tables;
    readonly Dictionary<string, (int X, int Y, List<string> Rows)> drawings = [];

    public Art(params string[] tables)
    {
        this.tables = tables;
        foreach (var table in tables) Read(table);
    }

    void Read(string table)
    {
        List<string>? open = null;
        foreach (var line in Source.Lines("assets/village/" + table))
        {
            if (line.StartsWith('#')) continue;
            var cells = line.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (cells.Length == 0) open = null;
            else if (open == null)
            {
                open = [.. cells.Select(cell => cell[..cell.IndexOf(':')])];
                foreach (var cell in cells)
                {
                    var pivot = cell[(cell.IndexOf(':') + 1)..].Split(',');
                    drawings.Add(cell[..cell.IndexOf(':')], (int.Parse(pivot[0]), int.Parse(pivot[1]), []));
                }
            }
            else if (cells.Length != open.Count) throw new FormatException($"{table}: {open.Count} drawings, but \"{line}\"");
            else for (var i = 0; i < cells.Length; i++) drawings[open[i]].Rows.Add(cells[i]);
        }
    }

    /// <param name="dyes">Letters for the digits 0, 1, 2 … of the drawing.</param>
    public Cel Cel(string name, string dyes = "")
    {
        if (!drawings.TryGetValue(name, out var drawing)) throw new FormatException($"Nobody has drawn \"{name}\" yet: it belongs into assets/village/{string.Join(" or ", tables)}.");
        var (pivotX, pivotY, rows) = drawing;
        var height = rows.FindLastIndex(row => row.Any(letter => letter != '.')) + 1;
        var cel = new Cel(rows.Max(row => row.Length), height, pivotX, pivotY);
        for (var y = 0; y < height; y++)
            for (var x = 0; x < rows[y].Length; x++)
                cel[x, y] = Inks.Of(char.IsDigit(rows[y][x]) ? dyes[rows[y][x] - '0'] : rows[y][x]);
        return cel;
    }
}
