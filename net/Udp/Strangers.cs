using System.Net;
using System.Runtime.InteropServices;

namespace Pelmora.Net;

/// How often each stranger is heard in a second: whoever writes thousands must neither take the time of those who play nor keep out
/// others, not even those behind his own address. What is too much is dropped; who means it asks again.
public sealed class Strangers(int each)
{
    readonly Lock counting = new();
    readonly Dictionary<(IPAddress, int), int> asked = [];
    double since = double.NegativeInfinity;

    /// Counts a question from there. `now` is in seconds.
    public bool Hear(IPEndPoint from, double now)
    {
        lock (counting)
        {
            if (now - since >= 1)
            {
                since = now;
                asked.Clear();
            }
            ref var own = ref CollectionsMarshal.GetValueRefOrAddDefault(asked, (from.Address, from.Port), out _);
            if (own == each) return false;
            own++;
            return true;
        }
    }
}
