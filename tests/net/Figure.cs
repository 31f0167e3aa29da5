using Pelmora.Engine;

namespace Pelmora.Net;

/// Something with a name, a number and every kind of call.
sealed class Figure : NetComponent
{
    Call ask = null!, askLoosely = null!, answer = null!, answerLoosely = null!, shout = null!;

    public Replicated<string> Title = null!;
    public Replicated<uint> Number = null!;
    public List<string> Heard = [];
    public Action<Figure>? WhenSpawned { get; set; }

    public static NetObject Make(Scene scene, string name)
    {
        var made = scene.Create(name);
        var result = made.Add<NetObject>();
        made.Add<ReplicatedPlace>();
        made.Add<Figure>();
        return result;
    }

    public void Ask(uint number) => ask.Send(ask.Begin().Packed(number));
    public void AskLoosely(uint number) => askLoosely.Send(askLoosely.Begin().Packed(number));
    public void Answer(uint number) => answer.Send(answer.Begin().Packed(number));
    public void AnswerLoosely(int size) => answerLoosely.Send(answerLoosely.Begin().Raw(Enumerable.Range(0, size).Select(i => (byte)(i * 7)).ToArray()));
    public void Shout(string text) => shout.Send(shout.Begin().Text(text));

    protected override void OnWake()
    {
        Title = Value("title", Formats.Text(64));
        Number = Value("number", Formats.UInt32);
        ask = ToServer(Delivery.Reliable, Hear);
        askLoosely = ToServer(Delivery.Unreliable, Hear);
        answer = ToOwner(Delivery.Reliable, Hear);
        answerLoosely = ToOwner(Delivery.Unreliable, HearLoosely);
        shout = ToAll(Delivery.Reliable, HearShout);
        Title.Changed += (before, now) => Heard.Add($"title {before}>{now}");
        Number.Changed += (before, now) => Heard.Add($"number {before}>{now}");
    }

    protected override void OnBeforeSpawn() => Heard.Add("before spawn");

    protected override void OnSpawned()
    {
        Heard.Add($"spawned of {OwnerClientId}, {(IsServer ? "server" : "client")}{(IsOwner ? ", own" : "")}, at {SceneObject.Position.X}, \"{Title.Value}\"");
        WhenSpawned?.Invoke(this);
    }

    protected override void OnDespawned() => Heard.Add("despawned");

    void Hear(ulong sender, ref NetReader arguments)
    {
        var whole = arguments.Packed32(out var number) && arguments.AtEnd;
        Heard.Add(whole ? $"{sender}: {number}" : "torn");
        App.State<Record>().Add(OwnerClientId, number);
    }

    void HearShout(ulong sender, ref NetReader arguments) => Heard.Add(arguments.Text(out var text) ? $"{sender}: {text}" : "torn");

    void HearLoosely(ulong sender, ref NetReader arguments)
    {
        var data = arguments.Rest();
        for (var i = 0; i < data.Length; i++)
            if (data[i] != (byte)(i * 7)) { Heard.Add("torn"); return; }
        Heard.Add($"{sender}: {data.Length} bytes");
    }
}

/// The numbers that one process has heard in calls, for each owner. It outlives the objects.
sealed class Record
{
    readonly Dictionary<ulong, List<uint>> numbers = [];

    public List<uint> Of(ulong owner) => numbers.TryGetValue(owner, out var found) ? found : numbers[owner] = [];
    public void Add(ulong owner, uint number) => Of(owner).Add(number);
}
