/*
 * Runs the same script on either client, with pushes choosing the part. The pusher holds against
 * the wall and then overwrites its own position; the other walks diagonally and watches. The
 * watcher's waits add up to 8.3 s and the pusher's to 7.6 s, so the watcher must stay long enough
 * to see the movement.
 */
using System.Numerics;
using Pelmora.Engine;

namespace Pelmora.Game;

/// Two clients of one match: the one runs into a wall and tries to cheat, the other walks and watches it.
partial class MultiplayerProbe
{
    const float WallX = 6.3f;

    IEnumerator<IWait> CheckPair(NetworkCharacter character, bool pushes)
    {
        var body = character.SceneObject;
        Sample();
        Check("Two clients spawned", report.peers.Length > 1);
        Check("Unique player identities and replicated names",
            report.peers.DistinctBy(peer => peer.hobrinId).Count() == report.peers.Length && report.peers.All(peer => peer.playerName.Length > 0));
        Check("Client physics is non-authoritative", ServerMovesIt(character));

        character.SetLocalInputSource(commands);
        var start = body.Position;
        commands.Value = pushes ? new(1, 0) : new(1, -1);
        yield return Wait.Seconds(pushes ? 5.5 : 0.7);
        Check("Owned input moves an independent character", Vector3.Distance(body.Position, start) > 0.3f);
        // After 5.5 s of full input, standing still short of WallX shows that the wall stopped the
        // character.
        if (pushes)
            Check("Authoritative wall blocks continued intent", character.Velocity.Length() < 0.05f && body.Position.X < WallX, Text(body.Position));

        commands.Value = default;
        yield return Wait.Seconds(0.6);
        Check("Release stops the character", character.Velocity.Length() < 0.05f);
        // The lower bound proves that it really ran. The upper one catches diagonal input of
        // length 1.41 being used unscaled.
        Check("Network speed stays normalized", report.maxSpeed > 2.4f && report.maxSpeed <= character.MaxSpeed + 0.05f, Number(report.maxSpeed, 3));

        if (pushes)
        {
            // Far outside the walls, so ending within 6.3 on both axes shows a correction.
            body.Position = new(50, 50, 0);
            yield return Wait.Seconds(1.5);
            var at = body.Position;
            Check("Client transform manipulation is corrected",
                Vector2.Distance(Plane(at), new(50, 50)) > 20 && Math.Abs(at.X) < WallX && Math.Abs(at.Y) < WallX, Text(at));
        }
        else
        {
            yield return Wait.Seconds(7);
            Check("Remote authoritative movement is visible", Characters().Any(each => !each.IsOwner && each.SceneObject.Position.X > 1.5f));
        }
        Check("No runtime errors", errors.Count == 0);
    }
}
