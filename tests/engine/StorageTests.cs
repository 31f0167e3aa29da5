/*
 * Checks what the engine keeps on disk and reads back: preferences that live from run to run,
 * private files and resources. xUnit makes a new instance for each test case, so each works in a
 * temporary folder of its own, which Dispose deletes with all that is in it. The preference tests
 * start a TestApp with --data pointing into that folder, change and save values, then look at the
 * file or ask again through an app. A further app on the same folder stands for the next run or,
 * while the first is still open, for a second window.
 */
using System.Text;

namespace Pelmora.Engine;

/// Preferences, private files and resources, each in a folder of its own.
public sealed class StorageTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("pelmora-").FullName;

    public void Dispose() => Directory.Delete(folder, recursive: true);

    /// <summary>
    /// Path.Combine leaves ".." as it stands, so a path such as real/../new.json reaches the tested
    /// code unresolved.
    /// </summary>
    string In(string name) => Path.Combine(folder, name.Replace('/', Path.DirectorySeparatorChar));

    [Fact]
    public void PreferencesOutliveTheProgram()
    {
        using (var first = new TestApp("--data", In("new")))
        {
            Assert.False(first.App.Preferences.Has("Scale"));
            first.App.Preferences.Set("Scale", 0.85f);
            first.App.Preferences.Set("Width", 1920);
            first.App.Preferences.Set("Name", "Мира");
            first.App.Preferences.Save();
            // Set after the last Save, so the 5 must not reach the disk: disposing the app doesn't
            // save, and the next run reads 1920.
            first.App.Preferences.Set("Width", 5);
        }
        using var second = new TestApp("--data", In("new"));
        var stored = second.App.Preferences;
        // A value asked for as another kind doesn't throw: the stored 0.85 gives 0 as an Int, and
        // the stored text gives the fallback 0.5 as a Float.
        Assert.Equal((0.85f, 1920, "Мира", 0, 0.5f), (stored.Float("Scale"), stored.Int("Width"), stored.Text("Name"), stored.Int("Scale"), stored.Float("Name", 0.5f)));
        // A temporary or damaged copy left beside the file would make this fail.
        Assert.Single(Directory.GetFiles(In("new")));
        Assert.Equal("", second.Log);
    }

    /// Two windows on one machine.
    [Fact]
    public void EachSavesOnlyWhatItHasChanged()
    {
        // Both are open before either saves, so neither has read the other's values at its start.
        using (var first = new TestApp("--data", In("both")))
        using (var second = new TestApp("--data", In("both")))
        {
            first.App.Preferences.Set("Name", "Мира");
            second.App.Preferences.Set("Width", 1920);
            second.App.Preferences.Set("Scale", 1);
            first.App.Preferences.Save();
            second.App.Preferences.Save();
            first.App.Preferences.Set("Scale", 2);
            first.App.Preferences.Save();
            // Scale was last saved by the second app as 1 and since then by the first as 2. This
            // save may carry Height only; writing all that the second app knows would put the 1
            // back.
            second.App.Preferences.Set("Height", 1080);
            second.App.Preferences.Save();
        }
        using var third = new TestApp("--data", In("both"));
        var stored = third.App.Preferences;
        Assert.Equal(("Мира", 1920, 1080, 2), (stored.Text("Name"), stored.Int("Width"), stored.Int("Height"), stored.Int("Scale")));
    }

    /// <summary>
    /// Cut off in the middle, no object, empty, and half of a surrogate pair, once as a value and
    /// once as a name.
    /// </summary>
    [Theory]
    [InlineData("{\"Width\": 19"), InlineData("[]"), InlineData(""), InlineData("{\"Name\": \"\\ud83d\"}"), InlineData("{\"\\ud83d\": 1}")]
    public void DamagedPreferencesAreKeptBesideTheNew(string damaged)
    {
        File.WriteAllText(In("preferences.json"), damaged);
        using var test = new TestApp("--data", folder);
        Assert.Equal(800, test.App.Preferences.Int("Width", 800));
        test.App.Preferences.Set("Width", 640);
        test.App.Preferences.Save();
        // Saving 640 must not cost the unreadable text: it is moved aside unchanged under a
        // numbered name.
        Assert.Equal(damaged, File.ReadAllText(In("preferences.json.damaged-1")));
        Assert.Contains("640", File.ReadAllText(In("preferences.json")));
    }

    /// As a virus scanner does.
    [Fact]
    public void PreferencesThatSomebodyHoldsForAMomentAreKept()
    {
        var file = In("preferences.json");
        File.WriteAllText(file, "{\"Name\": \"Мира\"}");
        using var test = new TestApp("--data", folder);
        test.App.Preferences.Set("Width", 640);
        // While this stream lives, FileShare.None keeps others from opening the file. Whatever
        // becomes of the Save inside, the one after it must leave both the old Name and the new
        // Width on disk.
        using (new FileStream(file, FileMode.Open, FileAccess.Read, FileShare.None)) test.App.Preferences.Save();
        test.App.Preferences.Save();
        using var later = new TestApp("--data", folder);
        Assert.Equal(("Мира", 640), (later.App.Preferences.Text("Name"), later.App.Preferences.Int("Width")));
    }

    /// Some editors put a mark before the text.
    [Fact]
    public void PreferencesWrittenByHandAreRead()
    {
        // The encoding writes the bytes EF BB BF first; a reader that didn't skip them would take
        // the file for damaged.
        File.WriteAllText(In("preferences.json"), "{\r\n\"Width\": 640 }", new UTF8Encoding(encoderShouldEmitUTF8Identifier: true));
        using var test = new TestApp("--data", folder);
        Assert.Equal(640, test.App.Preferences.Int("Width"));
    }

    [Fact]
    public void SettingsThatCannotBeSavedStopNothing()
    {
        // A file stands where the path needs a folder, so blocked/deeper can't be made on any
        // platform. Save may only log that; the value stays in memory.
        File.WriteAllText(In("blocked"), "");
        using var test = new TestApp("--data", In("blocked/deeper"));
        test.App.Preferences.Set("Width", 640);
        test.App.Preferences.Save();
        Assert.Equal(640, test.App.Preferences.Int("Width"));
        Assert.Contains("could not be saved", test.Log);
    }

    [Fact]
    public void PrivateFilesBelongToTheirOwnerAndReplaceNothing()
    {
        var file = In("report.json");
        Assert.True(PrivateFile.Accepts(file, ".json"));
        PrivateFile.Write(file, "{}"u8);
        // GetUnixFileMode throws on Windows. Elsewhere the mode must be exactly read and write for
        // the owner, with nothing for group or others.
        if (!OperatingSystem.IsWindows()) Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, File.GetUnixFileMode(file));
        Assert.Throws<IOException>(() => PrivateFile.Write(file, "no"u8));
        Assert.Equal("{}", File.ReadAllText(file));
    }

    [Fact]
    public void PrivatePathsAreAcceptedOnlyWhenNothingIsInTheWay()
    {
        Directory.CreateDirectory(In("real"));
        Directory.CreateDirectory(In("folder.json"));
        File.WriteAllText(In("there.json"), "");
        // Each name has a reason of its own: a file is there, a folder is there, the parent is
        // missing, the path holds "..", the ending has another case, the ending is another, the
        // name is 1105 characters long.
        string[] refused = ["there.json", "folder.json", "missing/new.json", "real/../new.json", "new.JSON", "new.txt", new string('a', 1100) + ".json"];
        // Windows lets only some people make links.
        if (!OperatingSystem.IsWindows())
        {
            // Writing through a link would end somewhere else than the path says, whether the file
            // itself is the link or its folder.
            File.CreateSymbolicLink(In("dangling.json"), In("nowhere"));
            Directory.CreateSymbolicLink(In("link"), In("real"));
            refused = [.. refused, "dangling.json", "link/new.json"];
        }
        Assert.All(refused, name => Assert.False(PrivateFile.Accepts(In(name), ".json"), name));
        // A relative path is refused even with the right ending, and null gives false instead of
        // an exception.
        Assert.False(PrivateFile.Accepts("new.json", ".json"));
        Assert.False(PrivateFile.Accepts(null, ".json"));
        Assert.True(PrivateFile.Accepts(In("real/new.JSON"), ".json", anyCase: true));
    }

    [Fact]
    public void FilesLongerThanExpectedAreNotRead()
    {
        Files.Replace(In("a/b/text"), "12345");
        // The limit is inclusive: five bytes pass a limit of 5, and a limit of 4 gives null, not
        // the first four bytes.
        Assert.Equal("12345"u8, Files.ReadAtMost(In("a/b/text"), 5)!);
        Assert.Null(Files.ReadAtMost(In("a/b/text"), 4));
    }

    [Fact]
    public void OnePathMayBeSeveralKindsOfThings()
    {
        Files.Replace(In("Art/Drawings.json"), "{}");
        Files.Replace(In("Art/Drawings.bytes"), [1, 2]);
        // The first folder doesn't exist, so all that is found comes from the second. The type
        // asked for picks the ending: string finds the .json, byte[] the .bytes.
        var resources = new Resources(In("missing"), folder);
        Assert.Equal("{}", resources.Load<string>("Art/Drawings"));
        Assert.Equal([1, 2], resources.Load<byte[]>("Art/Drawings"));
        Assert.Same(resources.Load<string>("Art/Drawings"), resources.Load<string>("Art/Drawings"));
        Assert.Null(resources.Load<string>("Art/Nothing"));
        // Refused for its "..", though it would lead to a file that exists.
        Assert.Null(resources.Load<string>("Art/../Art/Drawings"));

        var made = 0;
        resources.AddKind<StringBuilder>(_ => null);
        // This null must not be remembered, or the record registered next would stay hidden.
        Assert.Null(resources.Load<StringBuilder>("Art/Record"));
        resources.Register("Art/Record", () => { made++; return new StringBuilder(); });
        Assert.Same(resources.Load<StringBuilder>("Art/Record"), resources.Load<StringBuilder>("Art/Record"));
        Assert.Equal(1, made);
    }

    [Fact]
    public void TheBuildsAssetsAreFound()
    {
        using var test = new TestApp();
        Assert.NotNull(test.App.Resources.Find("Icon", ".png"));
    }
}
