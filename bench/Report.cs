/*
 * Formats benchmark figures and writes each to standard output as it comes.
 */
using System.Globalization;

namespace Pelmora.Bench;

/// Prints each measurement as one JSON object a line.
sealed class Report
{
    public void Add(string name, double value, string unit, double? ratio = null)
    {
        var tail = ratio is { } r ? $", \"ratio\": {Number(r)}" : "";
        Console.WriteLine($"{{\"name\": \"{name}\", \"value\": {Number(value)}, \"unit\": \"{unit}\"{tail}}}");
    }

    /// <summary>
    /// Invariant culture keeps the decimal point that JSON requires.
    /// </summary>
    static string Number(double value) => Math.Round(value, 6).ToString(CultureInfo.InvariantCulture);
}
