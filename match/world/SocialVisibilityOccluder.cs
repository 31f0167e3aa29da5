using Pelmora.Engine;

namespace Pelmora.Match;

/// Colliders of this object and of those below it block sight.
public sealed class SocialVisibilityOccluder : Component;
