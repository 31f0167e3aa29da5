using System.Globalization;
using System.Security.Cryptography;

namespace Pelmora.Local;

enum LobbyStatus { Starting, Ready, Running, Failed }

/// A room: one match, and what its server last said of it.
sealed class Lobby(string roomCode, CreateLobbyBody wish)
{
    public const string Host = "127.0.0.1";

    readonly TaskCompletionSource started = new(TaskCreationOptions.RunContinuationsAsynchronously);
    readonly string createdAt = DateTime.UtcNow.ToString("o", CultureInfo.InvariantCulture);

    public string Id { get; } = Guid.NewGuid().ToString("N");
    public string RoomCode => roomCode;
    public string GameMode => wish.GameMode;
    public string GameVersion => wish.GameVersion;
    public string ProtocolVersion => wish.ProtocolVersion;
    public int MaxPlayers => wish.MaxPlayers;

    /// Signs all tickets of this match. Only its server knows it, too.
    public byte[] Secret { get; } = RandomNumberGenerator.GetBytes(32);

    public int Port { get; set; } = GameProgram.FreeUdpPort();

    public LobbyStatus Status
    {
        get;
        set
        {
            field = value;
            if (value != LobbyStatus.Starting) started.TrySetResult();
        }
    }

    /// Ends when the server is ready, or has failed.
    public Task Started => started.Task;
    public int CurrentPlayers { get; set; }
    public IReadOnlyList<string> ConnectedHobrinIds { get; set; } = [];

    /// When the server was started or last heard.
    public long LastHeard { get; set; }

    public bool WasReady => Status is LobbyStatus.Ready or LobbyStatus.Running;

    public LobbyInfo Info => new(Id, roomCode, wish.DisplayName, Status.ToString(), createdAt, GameVersion, ProtocolVersion, Host, GameMode, Port, CurrentPlayers, MaxPlayers);

    public override string ToString() => $"Room {roomCode}";
}
