namespace Pelmora.Local;

/// A request that isn't granted. Programs read the code, players the message.
sealed class Refusal(int status, string code, string message) : Exception(message)
{
    public int Status => status;
    public string Code => code;
}
