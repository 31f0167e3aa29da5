/*
 * Runs a room server and its guests inside one test and moves them by hand. The constructor
 * creates the room, starts the server and waits until the room is ready; Guest and Alone add
 * further programs, and Tick, Seconds and Until move the shared clock and give the running
 * programs their frames. Requests to the room service arrive in Answer, which passes them to
 * Rooms, while game messages travel through Medium. Dispose ends the programs, then the service,
 * and at last searches the logs for private tokens.
 */
using System.Text.Json;
using Pelmora.Engine;
using Pelmora.Local;
using Pelmora.Game;
using Pelmora.Net;

namespace Pelmora.Village;

/// A room server and its guests, each a program of its own, on one moved clock and a network in memory. The room service
/// answers over HTTP with the rules of the real one.
sealed class SharedVillage : IDisposable
{
    const ushort Port = 7000;
    static readonly JsonSerializerOptions web = JsonSerializerOptions.Web;

    readonly WebStub service = new();
    /// <summary>
    /// In order of starting, so the server ticks before its guests. Programs that have quit stay
    /// listed for Dispose and for the logs in a timeout message.
    /// </summary>
    readonly List<TinyVillage> all = [];
    readonly VillageRoom room;
    /// <summary>
    /// What the creator of the room was given. It goes to whoever sends the first join, whatever
    /// name he gives.
    /// </summary>
    readonly VillageGrant first;
    readonly string layout;
    readonly bool real;
    bool firstTaken;

    public SharedVillage(string? layout = null, int capacity = 8, string options = "", bool real = false)
    {
        this.real = real;
        this.layout = layout ?? TinyVillage.People(("Lamplighter", 300, 300), ("Baker", 320, 320), ("Herbalist", 340, 340), ("Miller", 360, 360), ("BellKeeper", 420, 400), ("Carpenter", 440, 420), ("Baker", 460, 440));
        service.Answer = request =>
        {
            var (status, answer) = Answer(request.Path.Split('/', StringSplitOptions.RemoveEmptyEntries), request.Body, request.Authorization);
            return (status, JsonSerializer.Serialize(answer, answer.GetType(), web));
        };
        // The network gets the same clock as the programs, so its delays are counted in moved
        // time.
        Medium = new(Time);
        (room, first) = Rooms.Create(new(3, capacity, "Вечер", "Анна"), Port, Now);
        // The arguments need the code and the key, so the room must have been created before its
        // server starts.
        Server = Add($"--quarn-server --quarn-code {room.Code} --quarn-capacity {capacity} --quarn-port {Port} {options}",
            new() { ["QUARN_WORKER_KEY"] = room.Key, ["QUARN_CALLBACK"] = $"{Url}/quarn-worker/{room.Code}" });
        Until(() => Rooms.Get(room.Code, Now).Ready);
    }

    public MovedTime Time { get; } = new();
    public MemoryNet Medium { get; }
    public VillageRooms Rooms { get; } = new(4);
    public string Url => service.Url;
    public string Code => room.Code;
    public TinyVillage Server { get; }

    /// The service has gone.
    public bool Silent { get; set; }

    /// The service knows that the room's server has ended.
    public void Close() => Rooms.Forget(room);

    double Now => (double)Time.Ticks / TimeSource.TicksPerSecond;

    /// A guest whose village stands as the server's does.
    public TinyVillage Guest(string name = "Борис", string options = "", bool handheld = false, Look? look = null)
    {
        var guest = Add($"--quarn-api {Url}/quarn-api --quarn-join {Code} --quarn-name {name} {options}", [], handheld, look);
        // Returning after the entry gives the guests their numbers in the order of the calls.
        // Whoever cannot get in ends in a TimeoutException after 60 s.
        Until(() => guest.Village.Online.NetGuest);
        return guest;
    }

    /// <summary>
    /// Does not wait, and joins no room unless the options say so: for guests who are to fail or to
    /// join later.
    /// </summary>
    public TinyVillage Alone(string options = "", Look? look = null) => Add($"--quarn-api {Url}/quarn-api {options}", [], look: look);

    public static QuarnNetSession Session(TinyVillage of) => QuarnNetSession.Of(of.App)!;
    public static VillageOnline Online(TinyVillage of) => (VillageOnline)of.Village.Online;

    public void Tick(int frames = 1, double delta = 1.0 / 60)
    {
        for (var i = 0; i < frames; i++)
        {
            // Time moves once a frame, before anybody ticks, so the programs of one frame see the
            // same moment.
            Time.Move(delta);
            foreach (var each in all)
                if (!each.App.Quitting) each.App.Tick();
        }
    }

    public void Seconds(double seconds)
    {
        // Counting whole frames keeps rounding errors from adding or dropping one: 0.2 s are 12
        // frames.
        for (var frames = Math.Round(seconds * 60); frames > 0; frames--) Step();
    }

    public void Until(Func<bool> test, double seconds = 60)
    {
        // The limit is in moved seconds. The test comes before the step, so what already holds
        // costs no time, and the short sleep gives other threads their turn.
        for (var left = seconds; left > 0; left -= 1.0 / 60)
        {
            if (test()) return;
            Step();
            Thread.Sleep(1);
        }
        throw new TimeoutException("It did not happen. " + string.Concat(all.Select(each => each.Log)));
    }

    /// The room service answers in real time, however busy this machine is: the moved clock waits for it.
    void Step()
    {
        Tick();
        // Waits through up to 20000 sleeps of 1 ms, at least about 20 s, while requests are open;
        // then the clock goes on all the same.
        for (var patience = 20_000; patience > 0 && all.Sum(each => each.App.Http.Open) > 0; patience--) Thread.Sleep(1);
    }

    public void Dispose()
    {
        foreach (var each in all) each.Dispose();
        service.Dispose();
        // Asked after the programs are disposed, so what they log while closing counts too.
        // Throwing here fails a test whose own checks have passed.
        if (all.Exists(each => each.Log.Contains(room.Key) || each.Log.Contains(first.Ticket) || each.Log.Contains(first.ResumeToken))) throw new InvalidOperationException("A log tells what is private.");
    }

    TinyVillage Add(string arguments, Dictionary<string, string> variables, bool handheld = false, Look? look = null)
    {
        var village = new TinyVillage(layout, arguments, time: Time, variables: variables, transport: new MemoryTransport(Medium), real: real, handheld: handheld, look: look);
        all.Add(village);
        return village;
    }

    (int Status, object Answer) Answer(string[] path, string body, string? key)
    {
        // Comes before the rooms are touched, so they are unchanged by requests made in silence.
        if (Silent) return (502, "");
        T Read<T>() => JsonSerializer.Deserialize<T>(body, web)!;
        try
        {
            // The order of the arms matters: the first join, for whatever code, gets the stored
            // grant and sets firstTaken within its own condition, and later ones fall through to
            // Rooms.Join. That grant was made before the server ran, so Ready is set here. The key
            // is what follows "Bearer "; without a header it stays null. A Refusal is answered
            // with its own status and message.
            return (200, path switch
            {
                ["quarn-worker", var code, "redeem"] => Rooms.Redeem(code, key?["Bearer ".Length..], Read<VillageRequest>(), Now),
                ["quarn-worker", var code, "beat"] => Rooms.Beat(code, key?["Bearer ".Length..], Read<VillageBeat>(), Now),
                ["quarn-api", "rooms"] => Rooms.List(Now),
                ["quarn-api", "rooms", var code] => Rooms.Get(code, Now),
                ["quarn-api", "rooms", _, "join"] when !firstTaken && (firstTaken = true) => first with { Ready = true },
                ["quarn-api", "rooms", var code, "join"] => Rooms.Join(code, Read<VillageRequest>(), Now),
                ["quarn-api", "rooms", var code, "resume"] => Rooms.Resume(code, Read<VillageRequest>(), Now),
                ["quarn-api", "rooms", var code, "leave"] => Leave(code, Read<VillageRequest>()),
                _ => throw new Refusal(404, "", "?"),
            });
        }
        catch (Refusal refusal) { return (refusal.Status, new VillageProblem(refusal.Message)); }
    }

    string Leave(string code, VillageRequest wish)
    {
        // This call is made for its effect; the empty string gives the switch something to send.
        Rooms.Leave(code, wish, Now);
        return "";
    }
}
