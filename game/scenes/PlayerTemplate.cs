using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Collision;
using Pelmora.Engine.Drawing;
using Pelmora.Net;

namespace Pelmora.Game;

/// A participant's object, the same in every mode and on both sides.
public static class PlayerTemplate
{
    /// From the drawn feet to the centre of the capsule: eye, reach, room and body position are there.
    public static readonly Vector2 CapsuleOffset = new(0, 0.46f);

    /// Narrower than the gap between two spawn places, and with room to spare in a passage 1.2 high.
    public static readonly Vector2 CapsuleSize = new(0.4f, 0.6f);

    /// Spawn callbacks run in this order. `NetworkCharacter` comes after the channels: it announces
    /// the own character to listeners that use them.
    public static NetObject Make(Scene scene)
    {
        var root = scene.Create("Player");
        var made = root.Add<NetObject>();
        root.Add<ReplicatedPlace>();
        root.Add<Body>();
        root.Add<CapsuleCollider>(capsule => (capsule.Size, capsule.Offset) = (CapsuleSize, CapsuleOffset));
        root.Add<HobrinCharacter>();
        var motor = root.Add<CharacterMotor2D>();
        root.Add<PlayerInputSource>(input => input.Enabled = false);
        root.Add<NetworkRoomMembership>();
        root.Add<SocialVisibilityMember>();
        root.Add<NetworkSocialMatch>();
        root.Add<NetworkCooperation>();
        root.Add<NetworkInvestigation>();
        root.Add<NetworkStationSignals>();
        root.Add<NetworkCharacter>();
        root.Add<NetworkNameplate>();
        root.Add<SocialClientUI>();
        root.Add<CooperativeClientUI>();
        root.Add<IncidentClientUI>();

        var visual = scene.Create("Visual", root);
        visual.Add<SpriteRenderer>();
        visual.Add<SpriteAnimator>(animator => animator.Frames = CharacterPictures.Frames(scene.App));
        visual.Add<CharacterAnimationView>(view => view.Motor = motor);
        return made;
    }
}
