using System.Net;
using System.Security.Cryptography;
using System.Text;
using Grpc.Core;
using Hobrin.Protocol.Core.V1;
using Microsoft.AspNetCore.Server.Kestrel.Core;

namespace Pelmora.Local;

/// Stands in for an agent runtime: serves the bridge to any number of games at once and runs one script for each.
/// A script that throws an RpcException refuses its game with that status.
public sealed class AgentRuntime(string token, Func<AgentSession, Task> script) : HobrinBridge.HobrinBridgeBase
{
    public const int DefaultPort = 50051;

    /// Listens on loopback, at a free port when none is named. Plain HTTP/2 needs a port of its own.
    public static async Task<(WebApplication Host, string Address)> Start(AgentRuntime runtime, int port = 0)
    {
        var builder = WebApplication.CreateEmptyBuilder(new() { ContentRootPath = AppContext.BaseDirectory });
        builder.Services.AddRoutingCore();
        builder.Services.AddGrpc();
        builder.Services.AddSingleton(runtime);
        // Games stay connected for as long as they can: who ends the runtime doesn't wait for them.
        builder.Services.Configure<HostOptions>(host => host.ShutdownTimeout = TimeSpan.FromSeconds(1));
        builder.WebHost.UseKestrelCore().ConfigureKestrel(kestrel =>
            kestrel.Listen(IPAddress.Loopback, port, endpoint => endpoint.Protocols = HttpProtocols.Http2));
        var host = builder.Build();
        host.MapGrpcService<AgentRuntime>();
        await host.StartAsync();
        return (host, host.Urls.First());
    }

    public override async Task Connect(IAsyncStreamReader<GameToRuntime> game, IServerStreamWriter<RuntimeToGame> answers, ServerCallContext call)
    {
        var given = call.RequestHeaders.GetValue("x-hobrin-bridge-token") ?? "";
        if (!CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(given), Encoding.UTF8.GetBytes(token)))
            throw new RpcException(new Status(StatusCode.Unauthenticated, "bridge token"));
        await script(new AgentSession(game, answers, call.CancellationToken));
    }
}
