using System.Security.Cryptography;

namespace Pelmora.Local;

/// Codes that people tell each other: without 0, 1, I and O.
static class RoomCodes
{
    public const int Length = 6;

    public static string New(Func<string, bool> taken)
    {
        while (true)
        {
            var code = RandomNumberGenerator.GetString("ABCDEFGHJKLMNPQRSTUVWXYZ23456789", Length);
            if (!taken(code)) return code;
        }
    }
}
