using System.Numerics;
using Google.Protobuf;
using Hobrin;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// A social match with its players, who do at once what they are told. The rules and the network are the real ones.
sealed class SocialPlay : IDisposable
{
    /// As short as matches without a seed may be.
    public const string Short = """{"DiscussionDurationMs":10000,"VotingDurationMs":10000,"KillCooldownMs":5000,"WorkDurationMs":1000,"CalibrationStepMs":500,"SensorSampleDelayMs":1000}""";

    public SocialPlay(int players = 4, string configuration = Short, Dictionary<string, string?>? instead = null, string mode = MatchSession.Social)
    {
        Station = new(mode, Rules.GameMode.Social.MostPlayers, new(instead ?? []) { ["HOBRIN_SOCIAL_CONFIG"] = configuration });
        Station.Web.Answer = request => request.Path.EndsWith("/resume") ? (200, Json.Write(Exchange(request.Body))) : (200, "");
        for (var i = 0; i < players; i++) Players.Add(Station.Joined("Player " + (char)('A' + i)));
    }

    public Station Station { get; }
    public List<Side> Players { get; } = [];
    public Side Server => Station.Server;

    public Side Impostor => Players.Single(player => Of(player).Own.Alignment == SocialAlignment.Impostor);
    public Side[] Crew => [.. Players.Where(player => Of(player).Own.Alignment == SocialAlignment.Crew)];

    public static NetworkSocialMatch Of(Side player) => player.Own!.SceneObject.Get<NetworkSocialMatch>()!;
    public static NetworkCooperation ChatOf(Side player) => player.Own!.SceneObject.Get<NetworkCooperation>()!;

    /// From the waiting room until everybody may walk and act.
    public SocialPlay Begin()
    {
        foreach (var player in Players) Do(player, context => new SocialReadyCommand { Context = context, Ready = true });
        Until(SocialPhase.Exploration);
        return this;
    }

    public void Until(SocialPhase phase) =>
        Station.Until(() => Players.TrueForAll(player => player.Own is null || Of(player).State.Phase == phase && Of(player).HasOwnState));

    /// Sends a command and waits for its answer.
    public SocialActionResultEvent Do(Side player, Func<SocialActionContext, IMessage> command)
    {
        SocialActionResultEvent? answer = null;
        var channel = Of(player);
        Station.Until(() => channel.HasOwnState);
        var context = channel.Context();
        void Hear(IMessage message)
        {
            if (message is SocialActionResultEvent result && result.CorrelationId == context.CorrelationId) answer ??= result;
        }
        channel.PermittedEvent += Hear;
        if (!player.App.Do(() => channel.Submit(command(context)))) throw new InvalidOperationException("The channel takes no command.");
        Station.Until(() => answer is not null, 5);
        channel.PermittedEvent -= Hear;
        return answer!;
    }

    /// Puts characters somewhere without their walking there: the point is the middle of the capsule.
    public void Place(Vector2 at, params Side[] players)
    {
        foreach (var player in players)
        {
            Server.App.Do(() => OnServer(player).SceneObject.Position = new(at - HobrinCharacter.CapsuleOffset, 0));
            at += new Vector2(0.5f, 0);
        }
        Station.Seconds(0.3);
    }

    public NetworkCharacter OnServer(Side player) => Server.Character(player.Network.LocalClientId)!;

    /// What the lobby service makes of a credential.
    public JoinInfo Exchanged(string? credential) => Station.Admission(Returning(credential), MatchSession.Social);
    JoinInfo Exchange(string body) => Exchanged(System.Text.Json.JsonDocument.Parse(body).RootElement.GetProperty("resumeCredential").GetString());

    /// Another admission for the credential that was exchanged last.
    public JoinInfo ExchangedAgain() => Exchange(Station.Web.To("/resume").Last().Body);

    JoinTicketClaims Returning(string? credential)
    {
        if (!ResumeCredentialCodec.TryVerify(credential, Station.Secret, out var payload)) throw new InvalidOperationException("That is no credential of this match.");
        var kept = TicketClaims.Read<ResumeCredentialClaims>(payload)!;
        var claims = Station.Claims(kept.playerName);
        (claims.hobrinId, claims.resume, claims.resumeGeneration, claims.resumeCredentialId) = (kept.hobrinId, true, kept.generation, kept.credentialId);
        return claims;
    }

    public void Dispose() => Station.Dispose();
}
