/*
 * Sets up the rules of a match on its first refresh and connects them to chat, visibility, metrics
 * and broadcast. Initialize reads the settings, then the optional seed, has the configuration
 * checked and builds `authority`; the connections follow if that worked. A failure ends the match
 * with BadRules and leaves `authority` null, on which Refresh and Request return early.
 */
using System.Text;
using Pelmora.Engine;
using Pelmora.Rules.Social;

namespace Pelmora.Match;

// Once for each match: the rules as the environment wants them, or an end with a code of its own.
partial class SocialMatchSession
{
    const int LongestConfiguration = 8192, LongestFixture = 1024;
    const string FixtureDirectory = "/etc/hobrin/social-scenarios";

    /// A scripted match draws its roles from a seed.
    sealed class Fixture { public int seed = 0; }

    SocialMatchAuthority.Configuration configuration = new();
    bool invalidConfiguration;

    void Initialize(MatchSession match)
    {
        // Refresh calls this each time. The flag keeps bad rules from being read, logged and
        // failed again with every tick.
        if (authority is not null || invalidConfiguration) return;
        try
        {
            configuration = ReadConfiguration();
            var seed = ReadSeed(match.MatchId);
            // The seed is read before this because having one changes what Fault is told.
            if (configuration.Fault(trusted: seed.HasValue) is { } fault) throw new FormatException(fault);
            authority = new(match.MatchId, configuration, seed, LiveCanSee);
            // Rules may ask for more than this station has.
            SetWorld(authority);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException or FormatException)
        {
            // SetWorld may have thrown after `authority` was assigned.
            authority = null;
            invalidConfiguration = true;
            App.Log.Error("HOBRIN_SOCIAL configuration_invalid");
            match.Fail(MatchSession.Exit.BadRules, $"This match can't be played by its rules. {error.Message}");
            return;
        }
        SocialMatchMetrics.Ensure(SceneObject);
        communication = new(match.MatchId,
            additionalMessagePolicy: (sender, message) => authority.CanCommunicate(sender, message.RecipientHobrinId, message.ChannelId) ? "" : Unavailable,
            recipientPolicy: authority.CanCommunicate);
        authority.OutsideFailed += App.Log.Exception;
        authority.BroadcastActivity += (hobrin, terminal, activity, x, y, at) => Broadcast?.VisibleActivity(x, y, hobrin, terminal, activity, at);
        match.SocialRules = this;
        visibility = SocialVisibilitySystem.Ensure(network!);
        visibility.ObserverPolicy = CanObserve;
    }

    SocialMatchAuthority.Configuration ReadConfiguration()
    {
        var text = App.Environment.Read("HOBRIN_SOCIAL_CONFIG");
        if (string.IsNullOrEmpty(text)) return new();
        if (text.Length > LongestConfiguration) throw new FormatException("The configuration is too long.");
        return Json.Read<SocialConfigurationFile>(text).ToRules();
    }

    /// <summary>
    /// Null means that there is no fixture and so no seed. A fixture that leaves out `seed` gives
    /// 0, which still counts as having one.
    /// </summary>
    int? ReadSeed(string matchId)
    {
        // The id becomes a file name below, so it is checked before the path is built.
        if (!Ids.Valid(matchId)) throw new FormatException("The match has no proper id.");
        var file = Path.Combine(App.Environment.Read("HOBRIN_SOCIAL_FIXTURE_DIRECTORY") ?? FixtureDirectory, matchId + ".json");
        if (!File.Exists(file)) return null;
        var bytes = Files.ReadAtMost(file, LongestFixture) ?? throw new FormatException("The fixture is too long.");
        return Json.Read<Fixture>(Encoding.UTF8.GetString(bytes)).seed;
    }
}
