using Google.Protobuf;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// The numbers that both ends of the bridge agree on.
public static class HobrinProtocol
{
    public const uint Major = 1;
    public const uint Minor = 0;

    /// Largest serialized envelope, in either direction.
    public const int MaxMessageBytes = 1_048_576;
    public const uint MaxCommandTtlMs = 5000;
    public const string TypeUrlPrefix = "type.googleapis.com/";

    public static ProtocolVersion Version => new() { Major = Major, Minor = Minor };

    public static string TypeUrl<T>() where T : IMessage, new() => TypeUrlPrefix + new T().Descriptor.FullName;
}
