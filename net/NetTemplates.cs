using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Net;

/// Networked objects are made by methods under a name that is the same on both sides.
public sealed class NetTemplates
{
    /// The one that `ApprovalResponse.CreatePlayerObject` uses.
    public const string Player = "player";

    readonly Network network;
    readonly Dictionary<string, Func<Scene, NetObject>> makers = new(StringComparer.Ordinal);

    internal NetTemplates(Network network) => this.network = network;

    public void Add(string name, Func<Scene, NetObject> make) => makers[name] = make;

    /// Ready to be spawned.
    public NetObject Make(string name, Vector3 at) =>
        TryMake(name, at, Quaternion.Identity) ?? throw new ArgumentException($"There is no template \"{name}\".");

    internal NetObject? TryMake(string name, Vector3 at, Quaternion rotation)
    {
        if (!makers.TryGetValue(name, out var make)) return null;
        return network.ObjectScene.Build(scene =>
        {
            var made = make(scene);
            made.Network = network;
            made.Template = name;
            made.SceneObject.Position = at;
            made.SceneObject.Rotation = rotation;
            return made;
        });
    }
}
