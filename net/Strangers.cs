using System.Net;
using System.Runtime.InteropServices;

namespace Pelmora.Net;

/// How much strangers may ask of a server in a second, each address and all together: whoever writes thousands must neither take the
/// time of those who play nor keep out others. What is too much is not heard; who means it asks again.
public sealed class Strangers(int each = 200, int together = 4000)
{
    readonly Lock counting = new();
    readonly Dictionary<IPAddress, int> asked = [];
    double since = double.NegativeInfinity;
    int all;

    /// `now` is in seconds.
    public bool MayAsk(IPAddress address, double now)
    {
        lock (counting)
        {
            if (now - since >= 1)
            {
                (since, all) = (now, 0);
                asked.Clear();
            }
            if (all >= together) return false;
            ref var own = ref CollectionsMarshal.GetValueRefOrAddDefault(asked, address, out _);
            if (own >= each) return false;
            own++;
            all++;
            return true;
        }
    }
}
