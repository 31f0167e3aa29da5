/*
 * Checks how Json writes an object's fields and reads them back, with a Report that has a field
 * for each case of interest. Writing fixes the exact text; reading fixes which values survive when
 * the text lacks them, and which texts TryRead refuses. The initial values in Report matter, since
 * they show whether a field was left alone.
 */
using System.Numerics;

namespace Pelmora.Engine;

public class JsonTests
{
#pragma warning disable CS0649
    class Named { public string name = "", note = null!; }

    sealed class Report : Named
    {
        /// <summary>
        /// Not zero, so that a field left alone can be told from one that was reset.
        /// </summary>
        public int count = 8;
        public ulong revision = ulong.MaxValue;
        public float share = 0.1f;
        public double broken = double.NaN;
        public bool passed;
        public Vector2 place = new(1.5f, -2);
        public string[]? reasons;
        public List<Named>? parts;
        public Named? inner;
        /// <summary>
        /// Neither this static field nor the property below may show up in the text.
        /// </summary>
        public static int Ignored = 1;
        public int Ignored2 => 1;
    }
#pragma warning restore CS0649

    [Fact]
    public void FieldsStandInDeclaredOrderInheritedFirst()
    {
        var report = new Report { name = "Ночь \"1\"", parts = [new() { name = "a" }] };
        // A null string is written as "" and a null array as [], while a null object stays null.
        // NaN has no form in JSON and becomes null too.
        Assert.Equal("""{"name":"Ночь \"1\"","note":"","count":8,"revision":18446744073709551615,"share":0.1,"broken":null,"passed":false,"place":"""
            + """{"x":1.5,"y":-2},"reasons":[],"parts":[{"name":"a","note":""}],"inner":null}""", Json.Write(report));
        Assert.StartsWith("{\n  \"name\": ", Json.Write(report, indented: true));
    }

    [Fact]
    public void WhatIsAbsentOrUnknownChangesNothing()
    {
        var read = Json.Read<Report>("""{"Count":1,"unknown":[{}],"name":null,"place":{"y":3},"reasons":["a"],"parts":[{"name":"b"}],"inner":{"note":"c"},"passed":true}""");
        // "Count" differs in case from count, so it is unknown and 8 stays. The vector is replaced
        // as a whole: x is absent and becomes 0, not the initial 1.5.
        Assert.Equal((8, "", true, new Vector2(0, 3)), (read.count, read.name, read.passed, read.place));
        Assert.Equal(("a", "b", "c"), (read.reasons![0], read.parts![0].name, read.inner!.note));
        Assert.Null(Json.Read<Report>("{}").reasons);
    }

    /// <summary>
    /// Among the refused texts are a second value after the first, 2147483648, which is one more
    /// than an int holds, 1e99, which is beyond float, and half of a surrogate pair.
    /// </summary>
    [Theory]
    [InlineData(null), InlineData(""), InlineData("null"), InlineData("[]"), InlineData("5"), InlineData("<html>"), InlineData("{} {}")]
    [InlineData("""{"count":"8"}"""), InlineData("""{"count":1.5}"""), InlineData("""{"count":2147483648}"""), InlineData("""{"revision":-1}""")]
    [InlineData("""{"name":5}"""), InlineData("""{"reasons":"a"}"""), InlineData("""{"reasons":[1]}"""), InlineData("""{"inner":[]}"""), InlineData("""{"share":1e99}"""), InlineData("""{"name":"\ud83d"}""")]
    public void NothingElseIsAnObjectOfTheRecord(string? text) => Assert.False(Json.TryRead<Report>(text, out _));
}
