using System.Net;

namespace Pelmora.Net;

public sealed class UdpTransport(NetSettings settings, NetCounters counters) : ITransport
{
    public int Port => 0;
    public bool Released => true;
    public bool Listen(IPAddress address, ushort port) => throw new NotImplementedException();
    public bool Connect(string host, ushort port, byte[] request) => throw new NotImplementedException();
    public void Poll(ITransportEvents events) { }
    public void Flush() { }
    public void Send(int link, Channel channel, ReadOnlySpan<byte> data) { }
    public void Close(int link, string reason) { }
    public int RoundTripMs(int link) => 0;
    public int WaitingBytes(int link) => 0;
    public void Dispose() { _ = settings; _ = counters; }
}
