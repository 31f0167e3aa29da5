using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Match;

/// The walkable graph of a social scene: named points and the ways between them.
public sealed class SocialWorldDefinition : Component
{
    public readonly record struct Node(string Id, string RoomId, Vector2 RootPosition);
    public readonly record struct Edge(string From, string To);

    public IReadOnlyList<Node> Nodes { get; private set; } = [];
    public IReadOnlyList<Edge> Edges { get; private set; } = [];

    /// From a character's root to the centre of its capsule.
    public Vector2 CapsuleOffset { get; private set; }

    public void Configure(IReadOnlyList<Node> authoredNodes, IReadOnlyList<Edge> authoredEdges, Vector2 offset) =>
        (Nodes, Edges, CapsuleOffset) = (authoredNodes, authoredEdges, offset);
}
