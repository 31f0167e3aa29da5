/*
 * Checks that a failure at the edge of the engine stays there: an output that can't be written to,
 * and event listeners that throw. In both tests a second listener that works must still hear
 * everything, and the failures of the listeners must be found in the log.
 */
using System.Text;

namespace Pelmora.Engine;

public class LogTests
{
    /// <summary>
    /// The other Write methods of TextWriter end in this one by default, so whatever is written
    /// throws.
    /// </summary>
    sealed class Refusing(Exception error) : TextWriter
    {
        public override Encoding Encoding => Encoding.UTF8;
        public override void Write(char value) => throw error;
    }

    public static readonly TheoryData<Exception> Refusals = [new IOException("No space left on device"), new UnauthorizedAccessException("Bad file descriptor")];

    /// <summary>
    /// Exceptions can't be turned into text for test discovery, so the cases are only listed when
    /// the test runs.
    /// </summary>
    [Theory, MemberData(nameof(Refusals), DisableDiscoveryEnumeration = true)]
    public void FullDiskOrClosedOutputCostsTheLogAlone(Exception error)
    {
        using var app = new App(new() { Arguments = ["--batch", "--no-graphics"], Output = new Refusing(error) });
        List<string> heard = [];
        app.Log.Written += entry => heard.Add(entry.Text);
        app.Log.Message("ready");
        // Message came back without throwing, and those who listen to Written got the entry
        // although the output refused it.
        Assert.Equal(["ready"], heard);
    }

    /// Starters of other layers do not know each other: one that fails costs only itself.
    [Fact]
    public void FailingListenersStopNobodyElse()
    {
        using var test = new TestApp();
        List<string> heard = [];
        test.App.Scenes.Register("Hall", _ => { });
        // The failing listener is added before the working one. A plain call of the event would
        // stop at the first and never reach the second.
        test.App.Scenes.Loaded += (_, _) => throw new InvalidDataException("deaf");
        test.App.Scenes.Loaded += (scene, _) => heard.Add(scene.Name);
        test.App.AfterFirstScene += () => throw new InvalidDataException("late");
        test.App.AfterFirstScene += () => heard.Add("after");
        test.App.Closing += () => throw new InvalidDataException("mute");
        test.App.Closing += () => heard.Add("closing");
        Assert.True(test.App.Start("Hall"));
        test.Tick();
        test.App.Dispose();
        // AfterFirstScene is heard before Loaded, although it was subscribed to later.
        Assert.Equal(["after", "Hall", "closing"], heard);
        Assert.All(["deaf", "late", "mute"], word => Assert.Contains(word, test.Log));
    }
}
