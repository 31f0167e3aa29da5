namespace Pelmora.Game;

/// The view that an emergency was seen in. In another one it is there at once instead of coming softly.
public readonly record struct StationAtmosphereScope(string Match, string Session, string ObserverId, ulong Connection, ulong Epoch, bool Observer)
{
    public StationAtmosphereScope(string match, ulong connection, ulong epoch, bool observer, string session, string observerId)
        : this(match, session, observerId, connection, epoch, observer) { }

    public bool Valid => !string.IsNullOrEmpty(Match) && Connection != 0 && Epoch != 0 && (!Observer || !string.IsNullOrEmpty(Session) && !string.IsNullOrEmpty(ObserverId));

    public bool Matches(StationAtmosphereScope other) => Valid && other.Valid && Connection == other.Connection && Epoch == other.Epoch && Observer == other.Observer
        && StationAtmosphereRules.SamePublicMatch(Match, other.Match) && (!Observer || Session == other.Session && ObserverId == other.ObserverId);
}
