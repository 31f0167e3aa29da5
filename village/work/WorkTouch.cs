using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// A button on the screen that stands for a key at the bench.
public readonly record struct WorkTouch(Key key, string glyph, string label = "");
