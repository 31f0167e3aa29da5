/*
 * Stages a social match for one player whose screens are under test. Server and clients run in a
 * Station, but the rules are a stub with fixed answers, and the test sets the state, world and
 * peers through properties. Tell, and through it Enter and Say, delivers them from the server's
 * copy of the player's character, then lets time run so that the client gets them. Fall adds a
 * body to the world and spawns it as an object too. Tick resends the world while time passes, and
 * one counter numbers phases, worlds and chat messages alike.
 */
using System.Numerics;
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;

namespace Pelmora.Game;

/// A person's program in a social match whose news the test makes up. They come over the network, as in play.
sealed class SocialStage : Hands, IStage
{
    /// <summary>
    /// Index 0 is the player and 1 to `guests` are connected programs. The names after them exist
    /// only as peers, so at most five guests fit.
    /// </summary>
    static readonly string[] names = ["Ada", "Mori", "Ines", "Halvard", "Мария-Магдалина Шшшшшшшш", "Maximiliana Hohenzollern"];

    readonly Station station = new(MatchSession.Social, 6, start: false);
    readonly List<Side> others = [];
    readonly List<string> ids = [];
    /// <summary>
    /// Raised before each use, so a later phase, world or chat message has a higher number than an
    /// earlier one of whatever kind.
    /// </summary>
    ulong revision;
    double nextWorld;

    /// With `drawn` the program has a device and the rooms; `guests` are others who stand about.
    public SocialStage(bool drawn = false, int guests = 0, params string[] arguments) : this(new(Drawn: drawn), guests, rooms: drawn, arguments: arguments) =>
        App.Graphics.Paused = false;

    public SocialStage(Look look, int guests, SocialPhase phase = SocialPhase.WaitingForPlayers, bool rooms = true, params string[] arguments)
    {
        // The server's scene has to be emptied before Until drives it to HOBRIN_READY, or it would
        // load the usual rooms.
        station.Server.App.Scenes.Register(MatchSession.Social, _ => { });
        station.Until(() => station.Server.Log.Contains("HOBRIN_READY"));
        station.Server.Session.SocialRules = new Rules();
        // Says yes for every pair, so this policy hides nobody, however far apart they stand.
        station.Server.App.Scenes.First<SocialVisibilitySystem>()!.ObserverPolicy = static (_, _) => true;
        Player = station.Client(look, arguments);
        Player.App.Preferences.Set("Pelmora.TutorialSeen", 1);
        // Must come before Join, which brings the player into the scene.
        if (!rooms) Player.App.Scenes.Register(MatchSession.Social, _ => { });
        station.Join(Player, names[0]);
        for (var i = 1; i <= guests; i++) others.Add(station.Joined(names[i]));
        ids.Add(Player.Own!.AuthoritativeHobrinId);
        // Keeps ids in step with names. Connected guests give their real id; the others get an
        // invented one, for example i = 3 gives 0xA44, padded with zeros to 32 digits.
        for (var i = 1; i < names.Length; i++) ids.Add(i <= guests ? others[i - 1].Own!.AuthoritativeHobrinId : (0xA41 + i).ToString("x32"));
        Own = new() { MatchId = Station.MatchId, HobrinId = Id(0), ConnectionGeneration = 1, Life = SocialLife.Alive, CanMove = true };
        State = new() { MatchId = Station.MatchId, Phase = phase, VisibilityRadius = 3.5f };
        World = new() { MatchId = Station.MatchId, RecipientHobrinId = Id(0), VisibilityRadius = 3.5f };
        Peers = new() { MatchId = Station.MatchId, AllowedChannels = { "discussion" } };
        for (var i = 0; i < names.Length; i++) Peers.Peers.Add(new CommunicationPeer { HobrinId = Id(i), DisplayName = names[i] });
        // Comes last because Tell sends State, Own, Peers and World together and needs all four
        // set.
        Tell(new SocialEmergencyStateObservation { MatchId = Station.MatchId });
    }

    sealed class Rules : ISocialRules
    {
        public bool GameOver => false;
        public bool CanMove(string hobrin) => true;
        public bool Solid(string hobrin) => true;
    }

    public override Side Player { get; }
    public SocialMatchStateObservation State { get; set; }
    public SocialOwnStateObservation Own { get; set; }
    public SocialVisibleWorldObservation World { get; set; }
    public CommunicationPeersObservation Peers { get; set; }
    public MovedTime Time => station.Time;
    public long Now => station.Time.UtcMs;
    /// <summary>
    /// The player's own copy of the match component, where the delivered news arrives. It needs a
    /// joined character.
    /// </summary>
    public NetworkSocialMatch Channel => Player.Own!.SceneObject.Get<NetworkSocialMatch>()!;

    public string Id(int who) => ids[who];
    public static string Name(int who) => names[who];

    NetworkCharacter Served(Side side) => station.Server.Character(side.Network.LocalClientId)!;

    /// <summary>
    /// Moves the server's copy and does not wait, so the clients learn of it only in later ticks.
    /// It works for the player and connected guests; a higher number runs past the list.
    /// </summary>
    public void Place(int who, float x, float y) => station.Server.App.Do(() => Served(who == 0 ? Player : others[who - 1]).SceneObject.Position = new(x, y, 0));

    /// Sends what the rules would permit this player now.
    public void Tell(params IMessage[] news)
    {
        station.Server.App.Do(() =>
        {
            var player = Served(Player).SceneObject;
            var (match, talk) = (player.Get<NetworkSocialMatch>()!, player.Get<NetworkCooperation>()!);
            // State and Own go ahead of the news, so that the client reads the news against the
            // current state. Chat messages belong to the cooperation component and the rest to the
            // match component.
            foreach (var message in (IMessage[])[State, Own, .. news])
                if (message is MessageReceivedEvent or MessageDeliveryResultEvent) talk.Deliver(message);
                else match.Deliver(message);
            talk.Deliver(Peers);
            SendWorld(match);
        });
        // Gives the messages time to cross the network before the test looks at the player's side.
        Wait(0.2);
    }

    /// In every phase the screens need more than its name.
    public void Enter(SocialPhase phase, int seconds = 60, params IMessage[] news)
    {
        // Replaces the whole State, so whatever a test had changed in it before is lost, while Own
        // and World stay. With 60 seconds the phase ends at Now + 60,000 ms.
        State = new()
        {
            MatchId = Station.MatchId, Phase = phase, PhaseRevision = ++revision, PhaseEndsAtUnixMs = Now + seconds * 1000, CrewTasksCompleted = 3, TaskThreshold = 8,
            BodyReportDistance = 2, KillDistance = 1, VisibilityRadius = 3.5f, KillCooldownMs = 30_000,
        };
        Tell(news);
    }

    /// Somebody lies there, and whoever sees the place can report him.
    public void Fall(int who, float x, float y)
    {
        SocialVisibleBody fallen = new() { BodyId = (0xB0D1 + who).ToString("x32"), VictimHobrinId = Id(who), VictimDisplayName = names[who], X = x, Y = y };
        // Stays in World, so each later world message carries this body again until a test takes
        // it out.
        World.Bodies.Add(fallen);
        station.Server.App.Do(() =>
        {
            var made = station.Server.Network.Templates.Make(SocialBody.Template, new(x, y, 0));
            made.SceneObject.Get<SocialBody>()!.Configure(fallen, who);
            made.Spawn();
        });
        Wait(0.3);
    }

    /// <summary>
    /// Moves only the sending time back: with secondsAgo = 5 the message is stamped Now - 5000 but
    /// still expires 200 seconds from now.
    /// </summary>
    public void Say(int who, string text, int secondsAgo = 0, string channel = "discussion") => Tell(new MessageReceivedEvent
    {
        MatchId = Station.MatchId, MessageId = Guid.NewGuid().ToString("N"), SenderHobrinId = Id(who), RecipientHobrinId = Id(0), ChannelId = channel, Text = text,
        ServerUnixMs = Now - secondsAgo * 1000, ExpiresAtUnixMs = Now + 200_000, ServerSequence = ++revision,
    });

    void SendWorld(NetworkSocialMatch match)
    {
        (World.ServerRevision, World.CapturedAtUnixMs) = (++revision, Now);
        match.Deliver(World);
    }

    public override void Wait(double seconds)
    {
        // Takes whole steps of a sixtieth, so the last one may overshoot by less than a frame.
        // Zero or less takes no step.
        for (var left = seconds; left > 0; left -= 1 / 60.0) Tick(1 / 60.0);
    }

    public void Tick(double seconds)
    {
        // Starts at zero, so the first tick sends a world at once. After that at least a tenth of
        // a second passes between sends, and a longer tick still sends just one.
        if (station.Time.UtcMs / 1000.0 >= nextWorld)
        {
            nextWorld = station.Time.UtcMs / 1000.0 + 0.1;
            station.Server.App.Do(() => SendWorld(Served(Player).SceneObject.Get<NetworkSocialMatch>()!));
        }
        station.Tick(1, seconds);
    }

    public Picture Picture()
    {
        Wait(0.3);
        return Player.App.Do(Player.App.Graphics.ReadScreen);
    }

    public void Dispose() => station.Dispose();
}
