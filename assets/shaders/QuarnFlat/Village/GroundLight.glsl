// The lamplight on the ground, one pixel for each of the map's. Alpha holds the grain: light that falls on figures frays in the same way.
#pragma blend off
#include QuarnFlat/Village/Lamplight
#include QuarnFlat/Village/Noise

uniform vec4 _QuarnGroundLightPlace;   // the upper left corner in map pixels of the screen, then one divided by the size

varying vec2 seen;

#ifdef VERTEX

void main()
{
    seen = _QuarnGroundLightPlace.xy + texture0.xy / _QuarnGroundLightPlace.zw;
    gl_Position = vec4(position.xy, 0.0, 1.0);
}

#else

void main()
{
    vec2 pixel = floor(onMap(seen));
    float grain = 0.7 * hills(pixel / 4.0) + 0.3 * chance(floor(pixel / 2.0));
    result = vec4(lamplight(seen, 0.0, grain) / 2.0, grain);
}

#endif
