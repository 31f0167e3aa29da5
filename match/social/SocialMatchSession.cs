/*
 * Drives the match from the server's frame loop. OnUpdate asks the cadence what is due; Refresh
 * then gathers players and terminals, lets the rules advance, and sends out events and views. A
 * command doesn't wait for the tick: Request refreshes, executes it and settles the result.
 * `authority` is null until Initialize succeeds and again after OnDisable, so entry points check
 * it and the helpers below them rely on that.
 */
using System.Diagnostics;
using Google.Protobuf;
using Pelmora.Engine;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Net;
using Pelmora.Rules;
using Pelmora.Rules.Social;

namespace Pelmora.Match;

/// Runs a social match on its server: ten times a second the rules see who is there and where, and every player is told
/// what he may know. Clients have it, too, and do nothing with it.
public sealed partial class SocialMatchSession : Component, ISocialRules, ICommunicationSession
{
    sealed class Shared { public SocialMatchSession? Current; }

    SocialMatchAuthority? authority;
    SocialVisibilitySystem? visibility;
    BroadcastDeliveryCadence deliveryCadence = new();
    Network? network;
    /// <summary>
    /// True while Refresh runs. A nested Refresh and the broadcast views return at once then, so
    /// neither works on half-updated state.
    /// </summary>
    bool refreshing;

    public static SocialMatchSession? Current => App.Current.State<Shared>().Current;

    public bool GameOver => authority is { IsTerminal: true };
    public bool CanMove(string hobrin) => authority?.CanMove(hobrin) == true;
    /// <summary>
    /// A player without a role yet isn't solid, and neither is a dead one.
    /// </summary>
    public bool Solid(string hobrin) => authority is { } rules && rules.Assigned(hobrin) && rules.Life(hobrin) == SocialLife.Alive;

    long Now => App.MatchTime;

    /// The match that this program serves; none on clients.
    MatchSession? Served
    {
        get
        {
            // The network is remembered, and looked up again once the remembered one is gone.
            if (network is not { Exists: true }) network = App.Scenes.First<Network>();
            return network is { IsServer: true } && network.SceneObject.Get<MatchSession>() is { IsSocial: true, MatchId.Length: > 0 } match ? match : null;
        }
    }

    /// A player's command, accepted by his channel.
    public void Request(string hobrin, IMessage command)
    {
        // The rules should judge the command by present positions. On the first call this also
        // creates `authority`.
        Refresh();
        if (authority is null) return;
        // If the rules refuse the kill there is no new body, and the callback then reports
        // nothing.
        var witnessed = command is SocialKillCommand kill ? Witness(hobrin, kill.TargetHobrinId) : null;
        var deliveries = authority.Execute(hobrin, command, Now);
        witnessed?.Invoke();
        Settle(deliveries);
    }

    public void ControlUnavailable(string hobrin)
    {
        if (authority is not null) Settle(authority.ControlUnavailable(hobrin, Now));
    }

    protected override void OnEnable() => App.State<Shared>().Current = this;

    protected override void OnDisable()
    {
        var shared = App.State<Shared>();
        // Another session may have registered itself since, and its entry has to stay.
        if (shared.Current == this) shared.Current = null;
        // The policy is a method of this session and reads the maps that are emptied below.
        if (visibility is not null) visibility.ObserverPolicy = null;
        if (Served is { } match && match.SocialRules == this) match.SocialRules = null;
        (authority, communication) = (null, null);
        endpoints.Clear();
        clients.Clear();
        bodyObjects.Clear();
        deliveryCadence = new();
    }

    protected override void OnUpdate()
    {
        if (Served is not { } match) return;
        var due = deliveryCadence.Take(App.Clock.RealTime);
        // Comes before the broadcast views, so that when both are due the spectators get the state
        // just refreshed.
        if (due.Authority) Refresh();
        if (due.Observer) PublishBroadcastViews(match);
    }

    void Refresh()
    {
        if (refreshing || Served is not { } match) return;
        refreshing = true;
        var started = Stopwatch.GetTimestamp();
        // Without the `finally` an exception would leave `refreshing` set, and no later refresh
        // would run.
        try
        {
            // Goes first: the rules ask LiveCanSee about sight, and that looks players up in
            // `endpoints`.
            SeeWhoIsThere(match);
            Initialize(match);
            if (authority is null) return;
            foreach (var character in match.RetainedSocialPlayers) authority.RefreshSuspendedPose(Suspended(character));
            SetWorld(authority);
            var deliveries = authority.Refresh(endpoints.Values.Select(each => Participant(each, match)), Now);
            // Events go out before the views that Publish sends, and the objects they speak of are
            // shown before both.
            if (deliveries.Count > 0)
            {
                ShowWhatIsThere();
                Dispatch(deliveries);
            }
            DispatchCommunication(communication!.Refresh(endpoints.Values.Select(Listener), Now));
            Publish();
        }
        finally
        {
            SocialMatchMetrics.RecordRefresh(Stopwatch.GetElapsedTime(started).TotalMilliseconds);
            refreshing = false;
        }
    }

    /// After every change of the rules: a client has a body before it hears of the kill.
    void Settle(IReadOnlyList<MatchRules.Delivery> deliveries)
    {
        ShowWhatIsThere();
        Dispatch(deliveries);
        PublishViews();
        WriteSummary();
    }

    void Publish()
    {
        ShowWhatIsThere();
        PublishViews();
        WriteSummary();
    }

    void ShowWhatIsThere()
    {
        // CanObserve refuses a body that `bodyObjects` doesn't hold, so the bodies are brought up
        // to date before visibility is refreshed.
        SynchronizeBodies();
        visibility!.RefreshNow();
    }

    void Dispatch(IReadOnlyList<MatchRules.Delivery> deliveries)
    {
        // A recipient who isn't connected misses the event; nothing is kept for him here. The
        // views sent with later refreshes give him the current state.
        foreach (var (recipient, payload) in deliveries)
            if (endpoints.TryGetValue(recipient, out var player) && player.IsThere) player.Channel.Deliver(payload);
    }

    void PublishViews()
    {
        var rules = authority!;
        // These three are the same for everybody and are built once; the views that depend on the
        // player are made in the loop. Before the end `postgame` goes out without a summary.
        var (state, emergency, postgame) = (rules.State(), rules.Emergency(), new SocialPostgameObservation { MatchId = rules.MatchId });
        if (rules.IsTerminal) postgame.Summary = rules.Summary();
        foreach (var (hobrin, player) in endpoints)
        {
            if (!player.IsThere) continue;
            var channel = player.Channel;
            channel.Deliver(state);
            channel.Deliver(rules.OwnState(hobrin));
            channel.Deliver(rules.VisibleWorld(hobrin, Now));
            channel.Deliver(rules.Meeting(hobrin));
            channel.Deliver(rules.Tasks(hobrin));
            channel.Deliver(emergency);
            channel.Deliver(rules.Waiting(hobrin));
            channel.Deliver(rules.TaskWork(hobrin));
            channel.Deliver(postgame);
            player.Chat.Deliver(PeersOf(hobrin));
        }
    }
}
