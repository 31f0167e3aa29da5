/*
 * Lets the program prove itself: guests get a --quarn-...-proof option with a path, the village is
 * stepped until they quit or their files exist, and the receipts and exit codes are then compared.
 * The first three tests expect a passed receipt. The last two take the village away or never let
 * the guest meet anybody in it, and expect exit code 1 with a reason. Receipts lie in temporary
 * places that finally deletes, so they must be read inside the try block.
 */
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
            // ToArray starts both guests here and once; a lazy query would let new guests join
            // whenever it was walked through. The folder "new" does not exist yet, so the program
            // has to create it for its receipt.
            var guests = Enumerable.Range(1, 2).Select(number => village.Guest($"Гость{number}", $"--quarn-proof-quit --quarn-game-proof {Path.Combine(folder.FullName, "new", number + ".json")}")).ToArray();
            // These are seconds of the moved clock: 400 of them are about 24000 steps of 1/60 s
            // before Until throws.
            village.Until(() => Array.TrueForAll(guests, guest => guest.App.Quitting), 400);
            // The search goes into subfolders, so the server's receipt and those of the guests are
            // held to the same three values.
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
            // "is var" matches whatever Json.Read returns and merely names it inside one
            // expression, so default is not reached.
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
                // A delay of 75 ms there and 75 ms back makes 150 ms, the least an acknowledgement
                // can take. The other 110 ms are room for ticks and waiting.
                Assert.InRange(receipt.inputAckP50Ms, 150, 260);
                Assert.InRange(receipt.correctionP95Px, 0, 0.5f);
            }
        }
        finally { folder.Delete(recursive: true); }
    }

    /// Nor for one that cannot go on.
    [Theory]
    [InlineData("game")]
    [InlineData("craft")]
    [InlineData("motion")]
    public void AGuestThatLosesItsVillageEndsByItself(string proof)
    {
        var receipt = Path.GetTempFileName();
        try
        {
            using var village = new SharedVillage();
            var guest = village.Guest("Анна", $"--quarn-{proof}-proof {receipt}");
            // With company the proof can go on; a guest who stays alone ends for another reason,
            // as the last row of the next test shows.
            village.Guest();
            village.Seconds(3);
            // GetTempFileName has already created an empty file, so its absence means that the
            // guest removed it at the start and has not written a receipt yet.
            Assert.False(File.Exists(receipt));
            village.Server.App.Quit();
            // The server is disposed once more together with the village, so its Dispose has to
            // bear two calls.
            village.Server.Dispose();
            village.Silent = true;
            village.Until(() => guest.App.Quitting, 80);
            Assert.Equal(1, guest.App.ExitCode);
            Assert.Contains("Lost the village: Время возвращения истекло", File.ReadAllText(receipt));
        }
        finally { File.Delete(receipt); }
    }

    /// Nobody may wait forever for a proof that cannot begin.
    [Theory]
    [InlineData("game", "receipt", "Never got into the village: ")]
    [InlineData("craft", "receipt", "Never got into the village: ")]
    [InlineData("motion", "receipt", "Never got into the village: ")]
    [InlineData("screen", "receipt/failed.txt", "Never got into the village: ")]
    [InlineData("craft", "receipt", "Nobody else came into the village", true)]
    public void AGuestWithoutAVillageEndsByItself(string proof, string receipt, string status, bool alone = false)
    {
        var folder = Directory.CreateTempSubdirectory("pelmora-entry-");
        try
        {
            using var village = new SharedVillage();
            var options = $"--quarn-{proof}-proof {Path.Combine(folder.FullName, "receipt")}";
            // Set after the constructor, which waits until the room is ready and would time out
            // with a silent service.
            village.Silent = !alone;
            // Guest waits for the entry and would throw here, so whoever cannot get in is started
            // with Alone, which returns at once.
            var guest = alone ? village.Guest("Гость", options) : village.Alone($"--quarn-join {village.Code} {options}");
            // The guest must hold out this long and then end within 20 s: between 85 and 105 s if
            // nobody else comes, between 98 and 118 s if he gets no answer.
            village.Seconds(alone ? 85 : 98);
            Assert.False(guest.App.Quitting);
            village.Until(() => guest.App.Quitting, 20);
            Assert.Equal(1, guest.App.ExitCode);
            Assert.Contains(status, File.ReadAllText(Path.Combine(folder.FullName, receipt)));
        }
        finally { folder.Delete(recursive: true); }
    }
}
