using Pelmora.Engine;

namespace Pelmora.Village;

/// A whole watch on the real map, played by the program itself.
public class GameProofTests
{
    [Fact]
    public void TwoGuestsAndTheServerSeeAWholeWatch()
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-proof-");
        try
        {
            using var village = new SharedVillage(options: "--quarn-scenario village --quarn-game-server-proof " + Path.Combine(folder.FullName, "server.json"), real: true);
            var guests = Enumerable.Range(1, 2).Select(number => village.Guest($"Гость{number}", $"--quarn-proof-quit --quarn-game-proof {Path.Combine(folder.FullName, "new", number + ".json")}")).ToArray();
            village.Until(() => Array.TrueForAll(guests, guest => guest.App.Quitting), 400);
            var receipts = folder.EnumerateFiles("*.json", SearchOption.AllDirectories).Select(file => Json.Read<GameProofReceipt>(File.ReadAllText(file.FullName))).ToList();
            Assert.DoesNotContain("Exception", village.Server.Log);
            Assert.All(receipts, receipt => Assert.Equal((true, "Two clients and the dedicated authority observed every scenario", 31), (receipt.passed, receipt.status, receipt.steps)));
            Assert.All(guests, guest => Assert.Equal(0, guest.App.ExitCode));
        }
        finally { folder.Delete(recursive: true); }
    }
}
