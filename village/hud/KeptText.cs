namespace Pelmora.Village;

/// A text that is put together only when its values change: screens are drawn in every frame.
sealed class KeptText<T> where T : struct, IEquatable<T>
{
    T values;
    string? text;

    /// `write` must be static: it gets all that the text depends on.
    public string Of(T now, Func<T, string> write)
    {
        if (text is null || !values.Equals(now)) (values, text) = (now, write(now));
        return text;
    }
}
