using System.Diagnostics;
using Pelmora.Engine;
using Pelmora.Net;

namespace Pelmora.Match;

/// Decides in social matches who gets which object. It sits beside the network in every program that joins or serves a match.
/// Whatever fails or is missing hides.
public sealed partial class SocialVisibilitySystem : Component
{
    readonly HashSet<SocialVisibilityMember> members = [];
    readonly List<SocialVisibilityMember> memberSnapshot = [];
    readonly List<ulong> clientSnapshot = [];
    Network? manager;
    MatchSession? match;
    bool refreshing;

    /// What the mode decides for a client and an object; none until its rules are there.
    public Func<ulong, NetObject, bool>? ObserverPolicy { get; set; }

    public int LastPreNetworkFrame { get; private set; } = -1;
    public ulong ObserverGrants { get; private set; }
    public ulong ObserverRevocations { get; private set; }
    public ulong PolicyFailures { get; private set; }

    /// The switch between the social mode and all others.
    public static bool IsSocial(Network? manager) => manager?.SceneObject.Get<MatchSession>() is { IsSocial: true };

    public static SocialVisibilitySystem Ensure(Network networkManager)
    {
        ArgumentNullException.ThrowIfNull(networkManager);
        return networkManager.SceneObject.Get<SocialVisibilitySystem>() ?? networkManager.SceneObject.Add<SocialVisibilitySystem>();
    }

    bool Serves => manager is { Exists: true, IsServer: true, IsListening: true } && match is { IsSocial: true };

    public void Register(SocialVisibilityMember member) => members.Add(member);
    public void Unregister(SocialVisibilityMember member) => members.Remove(member);

    public bool CanObserve(ulong client, NetObject? about)
    {
        if (about is null || manager is null || about.Network != manager || match?.IsObserver(client) == true) return false;
        if (client == 0 || client == about.OwnerClientId) return true;
        if (!ActiveAndEnabled || !PreNetworkHookInstalled || !Serves || ObserverPolicy is null || !IsConnected(client)) return false;
        try { return ObserverPolicy(client, about); }
        catch (Exception error)
        {
            // It would say so in every frame.
            if (PolicyFailures++ == 0) App.Log.Exception(error);
            return false;
        }
    }

    /// Brings who has which object in line with who may have it.
    public void RefreshNow()
    {
        if (refreshing || !Serves) return;
        refreshing = true;
        var started = Stopwatch.GetTimestamp();
        var pairs = 0;
        try
        {
            memberSnapshot.Clear();
            foreach (var member in members)
                if (member is { Exists: true, IsSpawned: true }) memberSnapshot.Add(member);
            clientSnapshot.Clear();
            var connected = manager!.ConnectedClientIds;
            for (var i = 0; i < connected.Count; i++)
                if (connected[i] != 0) clientSnapshot.Add(connected[i]);
            foreach (var member in memberSnapshot)
                foreach (var client in clientSnapshot)
                    if (Decide(client, member.Object)) pairs++;
        }
        finally
        {
            refreshing = false;
            clientSnapshot.Clear();
            SocialMatchMetrics.RecordVisibility(Stopwatch.GetElapsedTime(started).TotalMilliseconds, pairs);
        }
    }

    /// Says whether the client has the object afterwards.
    bool Decide(ulong client, NetObject about)
    {
        var visible = about.IsVisibleTo(client);
        var allowed = CanObserve(client, about);
        if (visible && !allowed)
        {
            about.Hide(client);
            ObserverRevocations++;
        }
        else if (allowed && !visible)
        {
            about.Show(client);
            ObserverGrants++;
        }
        return about.IsVisibleTo(client);
    }

    bool IsConnected(ulong client)
    {
        var connected = manager!.ConnectedClientIds;
        for (var i = 0; i < connected.Count; i++)
            if (connected[i] == client) return true;
        return false;
    }
}
