using System.Security.Cryptography;
using System.Text;
using Google.Protobuf;

namespace Pelmora.Rules;

/// What tells a repeated command from another one under the same correlation id: its type and its bytes.
static class CommandHash
{
    public static byte[] Of(IMessage command)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        hash.AppendData(Encoding.UTF8.GetBytes(command.Descriptor.FullName + '\0'));
        hash.AppendData(command.ToByteArray());
        return hash.GetHashAndReset();
    }
}
