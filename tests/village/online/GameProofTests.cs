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

    [Fact]
    public void GuestsWorkAtAllBenches()
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-crafts-");
        try
        {
            using var village = new SharedVillage(options: "--quarn-craft-fixture", real: true);
            var files = new[] { "1", "2" }.Select(name => Path.Combine(folder.FullName, name + ".json")).ToArray();
            foreach (var file in files) village.Guest("Мастер", "--quarn-craft-proof " + file);
            village.Until(() => files.All(File.Exists), 200);
            Assert.All(files, file => Assert.Equal((true, "all professions completed and bridge open on both clients"),
                Json.Read<WorkshopReceipt>(File.ReadAllText(file)) is var receipt ? (receipt.passed, receipt.result) : default));
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void GuestsMeasureTheirWalk()
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-motion-");
        try
        {
            using var village = new SharedVillage(real: true);
            village.Medium.Delay = 0.075;
            var files = new[] { "1", "2" }.Select(name => Path.Combine(folder.FullName, name + ".json")).ToArray();
            var guests = files.Select(file => village.Guest("Ходок", "--quarn-proof-quit --quarn-motion-seconds 6 --quarn-motion-proof " + file)).ToArray();
            village.Until(() => files.All(File.Exists), 120);
            foreach (var receipt in files.Select(file => Json.Read<MotionProof>(File.ReadAllText(file))))
            {
                Assert.Equal((true, "Two networked players moved and observed each other"), (receipt.passed, receipt.status));
                Assert.InRange(receipt.inputAckP50Ms, 150, 260);
                Assert.InRange(receipt.correctionP95Px, 0, 0.5f);
            }
        }
        finally { folder.Delete(recursive: true); }
    }
}
