/*
 * Stands in for a real game in the tests: Register adds the standard and communication packages
 * with two observations, two commands and one event. Both commands run through Do, which records
 * them in Done and asks Handle for the outcome. Tests steer it by replacing the delegates Motion,
 * Place, Handle and WhenDisconnected, and build matching commands with Say and Move.
 */
using Google.Protobuf.WellKnownTypes;
using Hobrin.Protocol.Core.V1;
using Hobrin.Protocol.Standard.Communication.V1;
using Hobrin.Protocol.Standard.V1;

namespace Hobrin;

/// A small game: it sees its own motion, is steered, talks and hears.
sealed class TestGame : IHobrinGameAdapter
{
    public const string Self = "11111111111111111111111111111111";

    public GameIdentity Identity { get; } = new("pelmora", "1.2.3");
    public string SelfHobrinId => Self;
    public int Disconnects { get; private set; }
    public Action WhenDisconnected { get; set; } = () => { };
    public Func<Motion2DObservation?> Motion { get; set; } = () => new() { VelocityX = 1 };
    /// <summary>
    /// Null by default, so a frame holds no transform unless a test supplies one.
    /// </summary>
    public Func<Transform2DObservation?> Place { get; set; } = () => null;
    public Func<CommandContext, string, CommandOutcome> Handle { get; set; } = (_, _) => CommandOutcome.Accepted();
    public List<string> Done { get; } = [];
    /// <summary>
    /// Null until Register has run, so a test can publish only after the registry has been set up.
    /// </summary>
    public HobrinEventPublisher<MessageReceivedEvent> Received { get; private set; } = null!;

    public void Register(HobrinCapabilityRegistry registry)
    {
        registry.RegisterExtension(new Extension(HobrinStandardExtensionPackage.Create(true), found =>
        {
            // The delegate is looked up at each capture, so a test can replace Motion after
            // registration.
            found.RegisterObservation("motion", "", _ => Motion());
            found.RegisterObservation("hobrin.standard.transform2d", "", _ => Place());
            // Latest lets a newer move replace one still waiting, whereas "say" below is Ordered
            // and keeps each one.
            found.RegisterCommand<Locomotion2DCommand>("hobrin.standard.locomotion2d", "", (context, move) => Do(context, $"move {move.DesiredMoveX}"), CommandDelivery.Latest);
        }));
        registry.RegisterExtension(new Extension(HobrinCommunicationExtensionPackage.Create(true), found =>
        {
            found.RegisterCommand<SendMessageCommand>("say", "", (context, said) => Do(context, $"say {said.Text}"), CommandDelivery.Ordered);
            Received = found.RegisterEvent<MessageReceivedEvent>("heard", "");
        }));
    }

    public void OnDisconnected()
    {
        Disconnects++;
        WhenDisconnected();
    }

    /// <summary>
    /// Records before asking, so a command that is refused or makes Handle throw is in Done all the
    /// same.
    /// </summary>
    CommandOutcome Do(CommandContext context, string what)
    {
        Done.Add(what);
        return Handle(context, what);
    }

    /// <summary>
    /// Issue time comes from the real clock, not from TestClock, so the lifetime runs in real time.
    /// </summary>
    public static CommandEnvelope Say(ulong id, string text, uint ttl = 5000) => new()
    {
        CommandId = id, CapabilityId = "say", ExtensionId = HobrinCommunicationExtensionPackage.Id, ExtensionVersion = "0.1.0",
        TargetHobrinId = Self, TtlMs = ttl, IssuedAtUnixMs = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(),
        Payload = Any.Pack(new SendMessageCommand { Text = text }),
    };

    public static CommandEnvelope Move(ulong id, float x) => new()
    {
        CommandId = id, CapabilityId = "hobrin.standard.locomotion2d", ExtensionId = HobrinStandardExtensionPackage.Id, ExtensionVersion = "0.1.0",
        TargetHobrinId = Self, TtlMs = 5000, IssuedAtUnixMs = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(),
        Payload = Any.Pack(new Locomotion2DCommand { DesiredMoveX = x }),
    };
}

/// <summary>
/// Turns a package and a callback into an extension, so a test can write its registrations inline.
/// </summary>
sealed class Extension(ExtensionPackage package, Action<IHobrinExtensionRegistrar> register) : IHobrinExtension
{
    public ExtensionPackage Package => package;
    public void Register(IHobrinExtensionRegistrar registry) => register(registry);
}
