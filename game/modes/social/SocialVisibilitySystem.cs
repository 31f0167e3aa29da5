using Pelmora.Engine;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Modes.Social;

/// Decides in social matches who sees whom. It sits beside the network in every program that joins or serves a match.
public sealed partial class SocialVisibilitySystem : Component
{
    /// The switch between the social mode and all others.
    public static bool IsSocial(Network? manager) => manager?.SceneObject.Get<MatchSession>() is { IsSocial: true };

    public static SocialVisibilitySystem Ensure(Network manager) =>
        manager.SceneObject.Get<SocialVisibilitySystem>() ?? manager.SceneObject.Add<SocialVisibilitySystem>();
}
