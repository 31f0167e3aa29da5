namespace Pelmora.Rules.Station;

/// A thing at which participants do something, and from how far away.
readonly record struct Terminal(string Room, bool Available, double X, double Y, double Radius)
{
    public bool Reaches(Participant participant)
    {
        var (x, y) = (participant.X - X, participant.Y - Y);
        return Available && participant.Room == Room && x * x + y * y <= Radius * Radius;
    }
}
