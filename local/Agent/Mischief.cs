/*
 * Maps script names to functions that each play one deviation from the bridge protocol on an
 * AgentSession. Play runs the named script and then reads on until the session ends. Answer builds
 * scripts that speak in place of the handshake, Then builds those that act after a proper one.
 */
using Grpc.Core;
using Hobrin.Protocol.Core.V1;

namespace Pelmora.Local;

/// Runtimes that break one rule of the bridge each, to see what a game makes of it.
public static class Mischief
{
    /// <summary>
    /// Must stand above Scripts: static fields are initialised in textual order, and Scripts copies
    /// this one while it is built. Scripts that alter it work on a copy, so hello-twice still says
    /// it unchanged.
    /// </summary>
    static readonly RuntimeHello Hello = new() { Accepted = true, ProtocolVersion = new() { Major = 1 } };

    public static readonly IReadOnlyDictionary<string, Func<AgentSession, Task>> Scripts = new Dictionary<string, Func<AgentSession, Task>>
    {
        ["refuse-token"] = _ => throw new RpcException(new Status(StatusCode.Unauthenticated, "bridge token")),
        ["unavailable"] = _ => throw new RpcException(new Status(StatusCode.Unavailable, "not now")),
        ["say-nothing"] = _ => Task.CompletedTask,
        ["fall-silent"] = session => session.Accept(),
        ["refuse"] = Answer(new() { Hello = new(Hello) { Accepted = false } }),
        ["other-version"] = Answer(new() { Hello = new(Hello) { ProtocolVersion = new() { Major = 1, Minor = 1 } } }),
        ["command-first"] = Answer(new() { Command = new() { CommandId = 1 } }),
        ["hello-twice"] = Then(session => session.Say(new() { Hello = Hello })),
        ["other-session"] = Then(session => session.SayUnchecked(new() { SessionId = session.Id + "0", Sequence = 9, Heartbeat = new() })),
        ["out-of-order"] = Then(session => session.SayUnchecked(new() { SessionId = session.Id, Sequence = 1, Heartbeat = new() })),
        ["no-body"] = Then(session => session.Say(new())),
        ["oversized"] = Then(session => session.Say(new() { Disconnect = new() { Reason = new('x', 1 << 20) } })),
        ["disconnect"] = Then(session => session.Say(new() { Disconnect = new() { Reason = "The agent has left." } })),
        ["error"] = Then(session => session.Say(new() { Error = new() })),
        ["hang-up"] = Then(_ => throw new EndOfStreamException()),
        ["never-read"] = async session =>
        {
            await session.Accept();
            // Awaited, not left running beside a reader, so Play's Hear loop has to wait until
            // KeepAlive ends.
            await session.KeepAlive();
        },
    };

    /// Does it, and from then on only listens.
    public static async Task Play(string name, AgentSession session)
    {
        // Only hang-up's kind of exception ends the session quietly here; an RpcException, or the
        // KeyNotFoundException of an unknown name, goes on to the caller.
        try { await Scripts[name](session); }
        catch (EndOfStreamException) { return; }
        while (await session.Hear() is not null) { }
    }

    static Func<AgentSession, Task> Answer(RuntimeToGame answer) => async session =>
    {
        // Two messages are heard and dropped without Accept, so the answer is the first thing this
        // script says.
        await session.Hear();
        await session.Hear();
        await session.Say(answer);
    };

    static Func<AgentSession, Task> Then(Func<AgentSession, Task> mischief) => async session =>
    {
        await session.Accept();
        await mischief(session);
    };
}
