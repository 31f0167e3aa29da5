namespace Pelmora.Village;

/// The times that all rules share, constant within a frame. Level time restarts at 0 with every load of the scene.
public sealed class VillageClock
{
    /// Where a council leaves the day: from then on the monster is about.
    public const double HuntStarts = 0.82;

    static readonly double[] Marks = [0.25, 0.5, 0.755, 0.94];

    /// Seconds since the village was loaded.
    public double Now { get; set; }
    public double Delta { get; set; }

    /// For screens: goes on where level time starts anew.
    public double Unscaled { get; set; }
    public int Frame { get; set; }

    /// 0 is midnight, 0.25 dawn, 0.5 noon.
    public double timeOfDay = 1 / 3.0;
    public double dayLengthSeconds = 180;

    /// Night for runes, changes of form, market and guards.
    public bool MoonIsUp => timeOfDay is < 0.25 or >= 0.755;

    /// Night for the weather, which comes before the moon and stays after it.
    public bool NightSky => timeOfDay is < 0.28 or >= 0.72;

    public string DayCaption => timeOfDay switch
    {
        < 0.24 or >= 0.78 => "Ночь",
        < 0.34 => "Рассвет",
        < 0.64 => "День",
        _ => "Сумерки",
    };

    /// Skipping goes on to the next mark of the day.
    public void AdvanceDay(double delta, bool skip)
    {
        timeOfDay += delta / Math.Max(dayLengthSeconds, 4);
        timeOfDay = Math.Clamp(timeOfDay - Math.Floor(timeOfDay), 0, 1);
        if (!skip) return;
        foreach (var mark in Marks)
        {
            if (timeOfDay >= mark) continue;
            timeOfDay = mark;
            return;
        }
        timeOfDay = Marks[0];
    }

    /// Whether dawn lies between two readings of the clock, the later one perhaps of the next day.
    public static bool DawnBetween(double before, double after) =>
        before > after ? after >= 0.25 || before < 0.25 : before < 0.25 && after >= 0.25;
}
