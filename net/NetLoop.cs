using Pelmora.Engine;

namespace Pelmora.Net;

/// The network's steps in the frames of one App, and what all its networks share.
sealed class NetLoop
{
    const long LastWordsMs = 500;

    readonly List<Network> networks = [];
    readonly List<ITransport> closing = [];
    bool installed;

    /// Never given twice: a number must not speak for somebody who had it before.
    public ulong LastClientId { get; set; }

    public void Join(Network network)
    {
        if (!installed) Install(network.App);
        installed = true;
        networks.Add(network);
    }

    public void Leave(Network network) => networks.Remove(network);

    /// The transport goes on closing by itself; the program waits for it at its end.
    public void Close(ITransport transport)
    {
        transport.Dispose();
        closing.RemoveAll(static each => each.Released);
        closing.Add(transport);
    }

    void Install(App app)
    {
        var frame = app.Frame;
        frame.InsertBefore(typeof(FrameSteps.Replies), new(typeof(Receive), () => Run(static network => network.Session?.Receive())));
        frame.InsertBefore(typeof(FrameSteps.Updates), new(typeof(Network.PreUpdate), () => Run(static network => network.Session?.PreUpdate())));
        frame.InsertBefore(typeof(FrameSteps.FrameEnd), new(typeof(Send), () => Run(static network => network.Session?.Send())));
        app.Closing += SayLastWords;
    }

    void SayLastWords()
    {
        var end = Environment.TickCount64 + LastWordsMs;
        foreach (var each in closing) each.Hurry(TimeSpan.FromMilliseconds(Math.Max(0, end - Environment.TickCount64)));
    }

    void Run(Action<Network> step)
    {
        for (var i = 0; i < networks.Count; i++) Network.Guard(networks[i], step);
    }

    sealed class Receive;
    sealed class Send;
}
