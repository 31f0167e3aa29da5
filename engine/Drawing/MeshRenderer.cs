using System.Numerics;

namespace Pelmora.Engine.Drawing;

public sealed class MeshRenderer : Renderer
{
    public Mesh? Mesh { get; set; }

    /// Towards a `Sun`, if there is one.
    public bool CastsShadow { get; set; } = true;
    public bool ReceivesShadow { get; set; } = true;

    private protected override int Form => Mesh?.Form ?? 0;
    private protected override Box Place(in Matrix4x4 world) => Mesh?.Bounds.In(world) ?? default;
}
