using System.Diagnostics.CodeAnalysis;

namespace Hobrin;

public static class Require
{
    /// The value, or an argument error when it is null, empty or only white space.
    public static string Text([NotNull] string? value, string argument) =>
        string.IsNullOrWhiteSpace(value) ? throw new ArgumentException("Value cannot be empty.", argument) : value;
}
