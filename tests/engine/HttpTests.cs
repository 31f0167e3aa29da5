using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Pelmora.Engine;

public sealed class HttpTests : IDisposable
{
    readonly TestApp test = new();
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly List<string> received = [];
    readonly string host;

    public HttpTests()
    {
        listener.Start();
        host = $"127.0.0.1:{((IPEndPoint)listener.LocalEndpoint).Port}";
    }

    public void Dispose()
    {
        listener.Stop();
        test.Dispose();
    }

    /// Answers one request after the other with these replies; an empty one keeps silent.
    void Serve(X509Certificate2? certificate, params string[] replies) => Task.Run(async () =>
    {
        foreach (var reply in replies)
        {
            var client = await listener.AcceptTcpClientAsync();
            Stream stream = client.GetStream();
            if (certificate is not null)
            {
                var secure = new SslStream(stream);
                await secure.AuthenticateAsServerAsync(certificate);
                stream = secure;
            }
            var bytes = new byte[4096];
            var (text, read) = ("", 1);
            // Nothing is read from whoever has given up.
            while (read > 0 && (!text.Contains("\r\n\r\n") || text.Contains("POST") && !text.EndsWith('}'))) text += Encoding.UTF8.GetString(bytes, 0, read = await stream.ReadAsync(bytes));
            lock (received) received.Add(text);
            if (reply == "") continue;
            await stream.WriteAsync(Encoding.UTF8.GetBytes(reply + "\r\nConnection: close\r\n\r\n"));
            client.Dispose();
        }
    });

    static string Reply(string status, string body) => $"HTTP/1.1 {status}\r\nContent-Length: {Encoding.UTF8.GetByteCount(body)}\r\nConnection: close\r\n\r\n{body}";

    void WaitFor(HttpCall call)
    {
        for (var i = 0; i < 1000 && !call.Done; i++)
        {
            Thread.Sleep(10);
            test.Tick();
        }
        Assert.True(call.Done);
    }

    [Fact]
    public void RequestsArriveAsTheyWereWritten()
    {
        Serve(null, Reply("409 Conflict", """{"error":"Занято"}"""));
        var call = test.App.Http.Send(new("POST", $"http://{host}/rooms") { Body = "{}"u8.ToArray(), Headers = { ["Content-Type"] = "application/json", ["X-Secret"] = "a/b+c=" } });
        Thread.Sleep(50);
        Assert.False(call.Done, "Replies arrive with a frame.");
        WaitFor(call);
        Assert.Equal((409, """{"error":"Занято"}"""), (call.Status, call.Body));
        var lines = received[0].Split("\r\n");
        Assert.Equal("POST /rooms HTTP/1.1", lines[0]);
        Assert.Contains("Content-Type: application/json", lines);
        Assert.Contains("X-Secret: a/b+c=", lines);
    }

    [Fact]
    public void RedirectsAreNotFollowed()
    {
        Serve(null, $"HTTP/1.1 307 Elsewhere\r\nLocation: http://{host}/thief\r\nContent-Length: 0", Reply("200 OK", "stolen"));
        var call = test.App.Http.Send(new("GET", $"http://{host}/"));
        WaitFor(call);
        Assert.Equal(307, call.Status);
        Assert.Single(received);
    }

    [Fact]
    public void WhatBringsNoReplyHasNoStatus()
    {
        Serve(null, "", "");
        var late = test.App.Http.Send(new("GET", $"http://{host}/") { TimeOut = TimeSpan.FromMilliseconds(100) });
        var aborted = test.App.Http.Send(new("GET", $"http://{host}/"));
        HttpCall[] calls = [late, aborted, test.App.Http.Send(new("GET", "http://127.0.0.1:1/")), test.App.Http.Send(new("GET", "no address"))];
        aborted.Abort();
        foreach (var call in calls)
        {
            WaitFor(call);
            Assert.Equal((0, ""), (call.Status, call.Body));
            call.Dispose();
        }
        Assert.Equal("", test.Log);
    }

    /// A busy machine answers late; on a clock that somebody moves that is no time at all.
    [Fact]
    public void TimeOutsGoByTheClockOfTheApp()
    {
        var call = test.App.Http.Send(new("GET", $"http://{host}/") { TimeOut = TimeSpan.FromMilliseconds(50) });
        Thread.Sleep(150);
        test.Tick(1, 0);
        Serve(null, Reply("200 OK", "{}"));
        for (var i = 0; i < 1000 && !call.Done; i++)
        {
            Thread.Sleep(10);
            test.Tick(1, 0);
        }
        Assert.Equal(200, call.Status);
    }

    [Fact]
    public void CertificatesCanBePinned()
    {
        using var key = ECDsa.Create();
        using var made = new CertificateRequest("CN=rooms", key, HashAlgorithmName.SHA256).CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1), DateTimeOffset.UtcNow.AddDays(1));
        using var certificate = X509CertificateLoader.LoadPkcs12(made.Export(X509ContentType.Pfx), null);
        foreach (var (pin, status) in ((byte[]?, int)[])[(certificate.RawData, 200), ([1], 0), (null, 0)])
        {
            Serve(certificate, Reply("200 OK", "{}"));
            var call = test.App.Http.Send(new("GET", $"https://{host}/") { AcceptsCertificate = pin is null ? null : bytes => bytes.AsSpan().SequenceEqual(pin) });
            WaitFor(call);
            Assert.Equal(status, call.Status);
        }
    }
}
