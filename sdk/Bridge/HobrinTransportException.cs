namespace Hobrin;

/// A transport's failure with a stable code.
public sealed class HobrinTransportException(string code, string message, bool retryable, Exception? innerException = null)
    : Exception(message, innerException)
{
    public string Code { get; } = Require.Text(code, nameof(code));

    /// Whether a new session may succeed.
    public bool Retryable { get; } = retryable;
}
