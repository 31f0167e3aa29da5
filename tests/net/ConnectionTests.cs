namespace Pelmora.Net;

public class ConnectionTests
{
    [Fact]
    public void AClientComesSeesItsFigureAndGoes()
    {
        using var play = new Play();
        var client = play.Client("ticket");
        Assert.True(client.Network is { IsListening: true, IsClient: true, IsConnectedClient: false, LocalClientId: ulong.MaxValue });
        play.Until(() => client.Own is not null);

        Assert.Equal(["connected 1"], client.Heard);
        Assert.Equal(["connected 1"], play.Server.Heard);
        Assert.Equal([1ul], play.Server.Network.ConnectedClientIds);
        Assert.True(client.Own!.IsOwner && client.Own.Object.IsPlayerObject);
        Assert.Equal(client.Own.Object.Id, play.Server.Network.PlayerObjectOf(1)!.Id);

        client.Network.Shutdown();
        Assert.False(client.Network.IsListening || client.Network.IsClient);
        play.Seconds(1);
        Assert.Equal(["connected 1"], client.Heard);
        Assert.Equal(["connected 1", "disconnected 1"], play.Server.Heard);
        Assert.Empty(play.Server.Network.Spawned);
        Assert.Equal(LinkEnd.Left, play.Server.Network.LastDisconnect);
    }
}
