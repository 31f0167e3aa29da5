namespace Pelmora.Village;

/// All that the rules know of online play. Without a session every answer is no, none or nothing, and the village is complete.
public interface IVillageOnline
{
    /// This process draws a village that another one runs; or it runs one for others.
    bool NetGuest => false;
    bool NetAuthority => false;
    bool Shared => NetGuest || NetAuthority;
    bool WaitingForOnlineWorld => false;

    /// The room server says nothing any more: what this guest sees stands still.
    bool VillageSilent => false;

    /// Somebody lies wounded where this guest can't see him: the server says in which part of the village.
    string? CallFromAfar => null;

    /// The weather comes from the room server.
    bool netHasWeather => false;

    /// Seats are numbered from 1; 0 is nobody.
    int OwnerPeer => 0;
    int NetLocalPeer => 0;

    /// Whose wish is being carried out.
    int ActingPeer => 0;
    IReadOnlyList<int> Peers => [];
    Resident? ResidentOf(int peer) => null;
    bool InSight(Resident person) => true;

    int NetPeerOf(Resident person) => 0;
    string GetName(int peer) => "";
    bool NetMayAct(int peer) => false;
    void WithNetPeer(int peer, Action rule) { }

    /// The movement channel poses this resident.
    bool NetOwnsResidentPose(Resident person) => false;
    bool NetResidentMoving(Resident person) => false;

    /// A proof works at the benches: the player's keys do nothing there.
    bool WorksByItself => false;

    void NetSendCommand(NetCommand command, ReadOnlySpan<byte> payload) { }

    /// The same for a key.
    void Ask(NetCommand command) { }

    /// A line for one seat, or for all with 0.
    void NetNotice(int peer, string text, double until) { }

    /// This seat, or everybody, gets the state with the next frame.
    void Hurry(int peer) { }
    void HurryAll() { }

    /// Starts the session of the scene, once the village stands.
    void EnsureFor(Scene scene) { }

    /// The room menu lies over the village.
    bool OnlineMenuOpen => false;
    void CloseMenu() { }

    /// True when the input was for the room menu.
    bool HandleOnlineMenu(VillageHud hud, Engine.Input.Keyboard? keys, Engine.Input.Mouse? mouse, float w, float h) => false;
    void DrawOnlineMenu(VillageHud hud, float w, float h) { }

    /// The small tab beside the field's instruments while a session exists, and the line of a guest who waits for its village.
    void DrawLobbyTab(VillageHud hud, float w) { }
    string WaitingLine => "";

    /// True when the whole frame was online play's.
    bool OnlineFrame(double time, double dt) => false;
    void NetForget() { }
}

sealed class Offline : IVillageOnline;
