using System.Numerics;
using System.Text.Json;
using Pelmora.Agents;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;

namespace Pelmora.Match;

/// The program's own audits of a social match, each in a match that goes as it should.
public sealed class AuditTests : IDisposable
{
    static readonly Vector2 hall = new(-2, -1), security = new(6.44f, 3.7f), storage = new(5, -7);

    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("pelmora-audits-");

    public void Dispose() => folder.Delete(recursive: true);

    /// Players whose programs audit the match that they are in.
    SocialPlay Play(string audit, string configuration = SocialPlay.Short)
    {
        var play = new SocialPlay(players: 0, configuration);
        foreach (var name in (string[])["Anna", "Boris", "Clara", "Dmitri"])
            play.Players.Add(play.Station.Join(play.Station.Client($"--social-{audit}-report", Path.Combine(folder.FullName, "out", name)), name));
        return play;
    }

    JsonElement? Report(Side player)
    {
        var path = Path.Combine(folder.FullName, "out", player.Own!.PlayerName);
        return File.Exists(path) ? JsonDocument.Parse(File.ReadAllText(path)).RootElement : null;
    }

    bool Ended(Side player) => Report(player)?.GetProperty("completed").GetBoolean() == true;

    static void Passed(JsonElement? report, string? outcome = null)
    {
        Assert.True(report?.GetProperty("passed").GetBoolean(), report.ToString());
        if (outcome is not null) Assert.Equal(outcome, report?.GetProperty("outcome").GetString());
    }

    [Fact]
    public void NobodyKillsOutOfSight()
    {
        using var play = Play("out-of-sight-kill").Begin();
        play.Place(hall, [.. play.Players]);
        play.Station.Seconds(1);
        play.Place(storage, play.Crew);
        play.Station.Seconds(90);
        play.Station.Until(() => Ended(play.Impostor), 10);
        Passed(Report(play.Impostor), "authoritative_rejection_verified");
        Assert.All(play.Crew, player => Passed(Report(player), "own_participant_ineligible"));
    }

    [Fact]
    public void WrongAndContradictingCommandsAreRefused()
    {
        using var play = Play("protocol-fault").Begin();
        play.Station.Seconds(10);
        play.Place(new(0, -0.1f), play.Players[0]);
        Assert.True(play.Do(play.Players[0], context => new SocialCallMeetingCommand { Context = context }).Accepted);
        play.Until(SocialPhase.Voting);
        play.Until(SocialPhase.Exploration);
        foreach (var player in play.Players) play.Place(new(5.6f, -6.7f), player);
        play.Station.Until(() => play.Players.TrueForAll(Ended), 10);
        Assert.All(play.Players, player => Passed(Report(player)));
    }
}
