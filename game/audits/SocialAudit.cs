using Google.Protobuf;
using Pelmora.Engine;

namespace Pelmora.Game;

/// What a player's own client checks in its running social match when the command line asks for it. It outlives all scenes,
/// changes nothing for anybody who does not ask, and writes what it has found to the file that the option names.
public abstract class SocialAudit : Component
{
    /// Older news of the own character say nothing about now.
    const double FreshSeconds = 0.5;

    string output = "";

    public static void Bootstrap(App app) => app.AfterFirstScene += () =>
    {
        Start<SocialPrivacyProbe>("--social-privacy-report", "Passive Social Privacy Auditor");
        Start<SocialOutOfSightKillProbe>("--social-out-of-sight-kill-report", "Opt-in Active Out-of-Sight Kill Audit");
        Start<SocialProtocolFaultProbe>("--social-protocol-fault-report", "Opt-in Social Protocol Fault Probe");
        if (app.Batch) Start<SocialResumeProbe>("--social-resume-report", "Opt-in Social Resume Probe");

        void Start<T>(string option, string name) where T : SocialAudit, new()
        {
            if (app.Arguments.Value(option) is { } path) app.Scenes.Lasting.Create(name).Add<T>(audit => audit.output = path);
        }
    };

    protected double Now => App.Clock.RealTime;
    protected double Started { get; private set; }

    /// The own player's channel, whose events come to `Hear`.
    protected NetworkSocialMatch? Owner { get; private set; }

    /// It has said all that it has to say.
    protected virtual bool Finished => false;

    protected override void OnWake() => Started = Now;
    protected override void OnDestroy() => Follow(null);

    protected override void OnUpdate()
    {
        if (Finished) return;
        try { Step(); }
        catch (Exception error) { Fail(error); }
    }

    /// What it does in each frame.
    protected abstract void Step();

    /// Whatever goes wrong in it must not reach the match.
    protected abstract void Fail(Exception error);

    protected void Follow(NetworkSocialMatch? next)
    {
        if (next == Owner) return;
        if (Owner is not null) Owner.PermittedEvent -= Hear;
        Owner = next;
        if (next is not null) next.PermittedEvent += Hear;
    }

    protected virtual void Hear(IMessage happened) { }

    protected static NetworkCharacter CharacterOf(NetworkSocialMatch channel) => channel.SceneObject.Get<NetworkCharacter>()!;

    protected static string RoomOf(NetworkSocialMatch channel) => channel.SceneObject.Get<NetworkRoomMembership>()!.CurrentRoomId;

    protected static bool HasFreshSnapshot(NetworkCharacter character) =>
        character.HasAuthoritativeSnapshot && character.AuthoritativeSnapshotAge <= FreshSeconds;

    protected static bool StandsStill(NetworkCharacter character, float speedSquared) =>
        HasFreshSnapshot(character) && character.AuthoritativeVelocity.LengthSquared() <= speedSquared;

    /// False when the file can't be written; the one before then stays as it was.
    protected bool Write(object report, string end = "\n")
    {
        try
        {
            var path = Path.GetFullPath(output);
            if (Path.GetDirectoryName(path) is { } folder) Directory.CreateDirectory(folder);
            File.WriteAllText(path + ".tmp", Json.Write(report, indented: true) + end);
            File.Move(path + ".tmp", path, overwrite: true);
            return true;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException or NotSupportedException) { return false; }
    }
}
