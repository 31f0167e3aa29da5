using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Drawing;
using Pelmora.Net;

namespace Pelmora.Game;

/// A participant's object, the same in every mode and on both sides.
public static class PlayerTemplate
{
    /// Spawn callbacks run in this order. `NetworkCharacter` comes after the channels: it announces
    /// the own character to listeners that use them.
    public static NetObject Make(Scene scene)
    {
        var root = scene.Create("Player");
        var made = root.Add<NetObject>();
        root.Add<ReplicatedPlace>();
        root.Add<Body>();
        root.Add<CapsuleCollider>(capsule => (capsule.Size, capsule.Offset) = (HobrinCharacter.CapsuleSize, HobrinCharacter.CapsuleOffset));
        root.Add<HobrinCharacter>();
        root.Add<CharacterMotor2D>();
        root.Add<PlayerInputSource>(input => (input.Enabled, input.InterfaceCaptured) = (false, static () => PelmoraUI.InputCaptured));
        root.Add<NetworkRoomMembership>();
        root.Add<SocialVisibilityMember>();
        root.Add<NetworkSocialMatch>();
        root.Add<NetworkCooperation>();
        root.Add<NetworkInvestigation>();
        root.Add<NetworkStationSignals>();
        var character = root.Add<NetworkCharacter>();
        root.Add<NetworkNameplate>();
        root.Add<SocialClientUI>();
        root.Add<CooperativeClientUI>();
        root.Add<IncidentClientUI>();

        var visual = scene.Create("Visual", root);
        visual.Add<SpriteRenderer>();
        visual.Add<SpriteAnimator>(animator => animator.Frames = CharacterPictures.Frames(scene.App));
        visual.Add<CharacterAnimationView>(view => view.Character = character);
        return made;
    }
}
