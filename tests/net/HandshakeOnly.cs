using System.Net;
using System.Net.Sockets;
using Org.BouncyCastle.Security;
using Org.BouncyCastle.Tls;
using Org.BouncyCastle.Tls.Crypto.Impl.BC;

namespace Pelmora.Net;

/// Somebody who shakes hands with a server, and at most knocks.
sealed class HandshakeOnly : DefaultTlsClient, TlsAuthentication, DatagramTransport, IDisposable
{
    readonly Socket socket = new(SocketType.Dgram, ProtocolType.Udp);
    DtlsTransport? secure;

    HandshakeOnly() : base(new BcTlsCrypto(new SecureRandom())) { }

    /// None when the server doesn't go on, as it may on a busy machine.
    public static HandshakeOnly? With(int port)
    {
        var made = new HandshakeOnly();
        made.socket.Connect(IPAddress.Loopback, port);
        try
        {
            made.secure = new DtlsClientProtocol().Connect(made, made);
            return made;
        }
        catch (IOException)
        {
            made.Dispose();
            return null;
        }
    }

    public void Speak() => secure!.Send("word"u8);

    /// With nothing to show: the library's protocol, a time, an address of 16 bytes, and what stands before the ticket.
    public void Knock() => secure!.Send([6, 13, 0, 0, 0, .. new byte[8], .. new byte[4], 16, .. new byte[16], .. new byte[8], 1, 0]);
    public void Dispose() => socket.Dispose();

    public override int GetHandshakeTimeoutMillis() => 3000;
    public override TlsAuthentication GetAuthentication() => this;
    protected override ProtocolVersion[] GetSupportedVersions() => ProtocolVersion.DTLSv12.Only();
    public void NotifyServerCertificate(TlsServerCertificate shown) { }
    public TlsCredentials? GetClientCredentials(CertificateRequest request) => null;

    public int GetReceiveLimit() => 1500;
    public int GetSendLimit() => 1200;
    public void Close() { }
    public void Send(byte[] buffer, int offset, int length) => Send(buffer.AsSpan(offset, length));
    public void Send(ReadOnlySpan<byte> buffer) => socket.Send(buffer);
    public int Receive(byte[] buffer, int offset, int length, int waitMillis) => Receive(buffer.AsSpan(offset, length), waitMillis);
    public int Receive(Span<byte> buffer, int waitMillis) => socket.Poll(waitMillis * 1000, SelectMode.SelectRead) ? socket.Receive(buffer) : -1;
}
