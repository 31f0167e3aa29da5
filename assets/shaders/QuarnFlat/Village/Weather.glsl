// The air of a night: rain, fog, snow and storm in the size of the drawings' own pixels. Only the weather of this night is computed.
#pragma blend off
#pragma keywords QUARN_WET QUARN_MIST QUARN_SNOW QUARN_STORM
#include QuarnFlat/Village/Noise
#include QuarnFlat/Village/View

uniform vec4 _QuarnAir;          // strength of rain, fog, blizzard and thunderstorm
uniform vec4 _QuarnViewer;
uniform vec4 _QuarnStrike;       // where lightning struck, how bright it still is, and its shape
uniform vec4 _QuarnLitPlace;
uniform sampler2D _QuarnLit;     // how near flames are
uniform float _DriftClock;
uniform vec4 _QuarnAirPicturePlace;   // the upper left corner in map pixels of the screen, then one divided by the size

varying vec2 seen;   // on the screen in map pixels, to the right and down

#ifdef VERTEX

void main()
{
    seen = _QuarnAirPicturePlace.xy + texture0.xy / _QuarnAirPicturePlace.zw;
    gl_Position = vec4(position.xy, 0.0, 1.0);
}

#else

// One layer of falling strokes: 1 where there is one.
float strokes(vec2 at, float speed, float slant, float spacing, float size, float share)
{
    at.x += floor(at.y * slant);
    float column = floor(at.x);
    float fall = at.y - _DriftClock * speed * (0.85 + 0.3 * chance(vec2(column, 3.0)));
    float cell = floor(fall / spacing);
    float inside = fall - cell * spacing;
    return step(chance(vec2(column, cell)), share) * step(inside, size);
}

float flakes(vec2 at, float speed, float drift, float spacing, float share)
{
    vec2 moved = at - _DriftClock * vec2(drift, speed);
    moved.x += 2.5 * sin(floor(moved.y / spacing) + _DriftClock * 0.9);
    vec2 cell = floor(moved / spacing);
    vec2 flake = floor(vec2(chance(cell), chance(cell + 7.7)) * (spacing - 1.0));
    return step(chance(cell + 3.1), share) * float(floor(moved - cell * spacing) == flake);
}

// A jagged line from the sky to the ground, one pixel wide with a soft side.
float bolt(vec2 at)
{
    vec2 foot = onView(_QuarnStrike.xy);
    float up = foot.y - at.y;
    if (up < 0.0) return 0.0;
    float bend = 14.0 * (hills(vec2(up / 17.0, _QuarnStrike.w)) - 0.5) * min(up / 12.0, 1.0) + 5.0 * (hills(vec2(up / 5.0, _QuarnStrike.w + 9.0)) - 0.5) * min(up / 6.0, 1.0);
    float apart = abs(at.x - foot.x - bend);
    return apart < 1.0 ? 1.0 : apart < 3.0 ? 0.35 : 0.0;
}

void lay(inout vec4 air, vec3 color, float alpha)
{
    float sum = alpha + air.a * (1.0 - alpha);
    if (sum > 0.0) air.rgb = (color * alpha + air.rgb * air.a * (1.0 - alpha)) / sum;
    air.a = sum;
}

void main()
{
    vec2 at = floor(seen);
    vec4 air = vec4(0.0);
    float far = length(seen - onView(_QuarnViewer.xy));
    float distant = smoothstep(48.0, 170.0, far);

    // Rain only greys the distance. Banks of fog drift by, clearer near the traveller and round flames.
    float dense = (0.1 * _QuarnAir.x + 0.2 * _QuarnAir.w) * distant;
#ifdef QUARN_MIST
    {
        float thick = _QuarnAir.y + 0.45 * _QuarnAir.z;
        vec2 drift = vec2(_DriftClock * 6.0, _DriftClock * 1.3);
        float bank = 0.6 * hills((at + drift) / vec2(74.0, 40.0)) + 0.4 * hills((at + drift * 1.7) / vec2(31.0, 17.0));
        vec4 lit = texture(_QuarnLit, (seen - _QuarnLitPlace.xy) * _QuarnLitPlace.zw);
        float clear = max(lit.r, lit.b);
        dense += thick * (0.16 + 0.62 * distant * (0.45 + 0.75 * bank)) * (1.0 - 0.45 * clear);
        dense = floor(dense * 10.0 + 0.6 * chance(floor(at / 2.0)) + 0.2) / 10.0;
    }
#endif
    if (dense > 0.0) lay(air, mix(vec3(0.33, 0.38, 0.47), vec3(0.55, 0.6, 0.68), _QuarnAir.z), clamp(dense, 0.0, 0.82));
#ifdef QUARN_WET
    {
        float wet = max(_QuarnAir.x, _QuarnAir.w);
        float slant = _QuarnAir.w > 0.0 ? 0.5 : 0.25;
        lay(air, vec3(0.42, 0.53, 0.64), 0.34 * wet * strokes(at, 330.0, slant, 46.0, 6.0, 0.16));
        lay(air, vec3(0.62, 0.71, 0.74), 0.5 * wet * strokes(at * 0.8 + 31.0, 420.0, slant, 61.0, 9.0, 0.09 + 0.08 * _QuarnAir.w));
    }
#endif
#ifdef QUARN_SNOW
    {
        lay(air, vec3(0.62, 0.7, 0.78), 0.7 * _QuarnAir.z * flakes(at, 34.0, 52.0, 9.0, 0.34));
        lay(air, vec3(0.94, 0.94, 0.9), 0.95 * _QuarnAir.z * flakes(at + 50.0, 58.0, 88.0, 13.0, 0.4));
    }
#endif
#ifdef QUARN_STORM
    {
        lay(air, vec3(0.75, 0.83, 0.95), 0.22 * _QuarnStrike.z);
        lay(air, vec3(0.99, 0.96, 0.88), min(1.0, 1.6 * _QuarnStrike.z) * bolt(at));
    }
#endif
    result = air;
}

#endif
