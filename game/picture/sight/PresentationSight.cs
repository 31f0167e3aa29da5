using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Game;

/// Where the viewer's eye is and how far it sees. Whatever must not show more than that asks here.
public static class PresentationSight
{
    sealed class Known { public MatchSession? Session; public int LookedAt = -1; }

    /// This program watches a match; it does not play.
    public static bool Observer => Session is { IsBroadcastObserver: true };

    /// `epoch` is another number for another view. `strict` also asks for the player's own state: without it only the dark can be drawn.
    public static bool TryGet(out Vector2 eye, out float radius, out ulong epoch, bool strict)
    {
        (eye, radius, epoch) = (default, 0, 0);
        // A spectator sees what the view on his screen shows; as long as there is none, that is nothing.
        if (Observer) return BroadcastViewPresenter.Current is { } view && view.Sight(out eye, out radius, out epoch);
        return TryPlayer(ref eye, ref radius, ref epoch, strict) && float.IsFinite(eye.X + eye.Y) && float.IsFinite(radius) && radius > 0;
    }

    /// Whether the fog leaves that point open; where there is none, it does.
    public static bool Sees(Vector2 point) => !TryGet(out var eye, out var radius, out _, strict: false) || SocialVisibilitySystem.Sees(eye, radius, point);

    static MatchSession? Session
    {
        get
        {
            var (app, known) = (App.Current, App.Current.State<Known>());
            if (known.Session is { Exists: true } || known.LookedAt == app.Clock.FrameNumber) return known.Session;
            known.LookedAt = app.Clock.FrameNumber;
            return known.Session = app.Scenes.First<MatchSession>();
        }
    }

    static bool TryPlayer(ref Vector2 eye, ref float radius, ref ulong epoch, bool strict)
    {
        if (NetworkSocialMatch.LocalOwner is not { IsSpawned: true } own || !SocialVisibilitySystem.IsSocial(own.Object.Network) || strict && !own.HasOwnState) return false;
        if (own.SceneObject.Get<NetworkCharacter>() is not { } character) return false;
        eye = character.ShownMiddle;
        radius = own.World.VisibilityRadius > 0 ? own.World.VisibilityRadius : SocialVisibilitySystem.UsualRadius;
        epoch = own.Object.Id + 1;
        return true;
    }
}
