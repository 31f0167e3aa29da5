using Google.Protobuf;
using Pelmora.Engine;

namespace Pelmora.Modes.Social;

/// Runs a social match on its server. Clients have it, too, and do nothing with it.
public sealed partial class SocialMatchSession : Component
{
    sealed class Shared { public SocialMatchSession? Current; }

    public static SocialMatchSession? Current => App.Current.State<Shared>().Current;

    public void Request(string hobrin, IMessage command) { }
    public void ControlUnavailable(string hobrin) { }
}
