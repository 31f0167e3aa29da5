namespace Pelmora.Village;

/// Something the acting traveller can do where it stands: its key, its picture and what it is called.
public readonly record struct HearthAction(string key, string art, string title);
