// A wall front or a housing drawn once more above the fog, only as far as the eye reaches.
uniform vec4 _SurfaceEye;     // where the eye is, how far it sees, 1 for a front or 0 for a housing
uniform vec4 _SurfaceStart;   // the foot of a front, from here
uniform vec4 _SurfaceEnd;     // to here

varying vec2 share;
varying vec4 tint;
varying vec2 place;   // in the world

#ifdef VERTEX

void main()
{
    share = texture0.xy;
    tint = color;
    place = (_Object * vec4(position, 1.0)).xy;
    gl_Position = onScreen(position);
}

#else

void main()
{
    result = texture(_MainTex, share) * tint;
    result.a *= 1.0 - smoothstep(_SurfaceEye.z - 0.4, _SurfaceEye.z, distance(place, _SurfaceEye.xy));

    // The lowest part would cut off the hats of people who stand before the wall.
    float foot = mix(_SurfaceStart.y, _SurfaceEnd.y, clamp((place.x - _SurfaceStart.x) / max(_SurfaceEnd.x - _SurfaceStart.x, 0.001), 0.0, 1.0));
    if (_SurfaceEye.w > 0.5) result.a *= smoothstep(0.2, 0.4, place.y - foot);
}

#endif
