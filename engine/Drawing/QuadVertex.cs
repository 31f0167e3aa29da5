using System.Numerics;
using System.Runtime.InteropServices;

namespace Pelmora.Engine.Drawing;

/// One corner of a flat piece, as the drawing device takes it. Four make a piece, counter-clockwise from the lower left.
[StructLayout(LayoutKind.Sequential)]
struct QuadVertex(Vector3 position, Color32 color, Vector2 share)
{
    public Vector3 Position = position;
    public Color32 Color = color;
    public Vector2 Share = share;
}
