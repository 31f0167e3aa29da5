// What lamps, fires and all that glows add to the light of a night, for the shaders that lay it on.
#include QuarnFlat/Village/View

uniform vec4 _QuarnSky;          // factors for red, green and blue, then the darkness
uniform vec4 _QuarnStrike;       // where lightning struck, and how bright it still is
uniform vec4 _QuarnViewer;       // where the traveller stands, and the time
uniform vec4 _QuarnLitPlace;
uniform sampler2D _QuarnLit;     // how lit the ground is

const vec3 Noon = vec3(1.7, 1.57, 1.41);

vec3 skylight() { return _QuarnSky.rgb / Noon + _QuarnStrike.z * 0.9; }

// The blue of darkness itself.
vec3 nightAir() { return vec3(4.0, 9.0, 32.0) / 255.0 * _QuarnSky.w; }

// `rise` pixels above a point of the ground, which is given as the screen shows it. Light comes in steps; `grain` frays their edges.
vec3 lamplight(vec2 ground, float rise, float grain)
{
    vec4 lit = texture(_QuarnLit, (ground - _QuarnLitPlace.xy) * _QuarnLitPlace.zw);

    // Roofs stay cool. Only a great fire also lights what hangs above a whole circle of people.
    float high = max(0.0, rise - 22.0) * 0.9;
    float warm = max(max(1.0 - length(vec2(1.0 - lit.r, high / 64.0)), lit.g - high / 60.0), lit.b);

    // Round the traveller eyes get used to the night. Charged altars are cool and green, fireflies small and yellow.
    float eyes = 5.0 - length((onMap(ground) - _QuarnViewer.xy) * vec2(1.0, 1.25)) / 13.0;
    float wild = lit.a * 2.0 - 256.0 / 255.0;   // of a byte's steps none lies in the middle
    vec4 steps = max(vec4(0.0), floor(vec4(warm * 5.0, eyes, wild * 4.0, -wild * 4.0) + grain));
    return steps.x * vec3(0.16, 0.1, 0.016) + steps.y * vec3(0.08, 0.076, 0.06) + steps.z * vec3(0.055, 0.15, 0.1125) + steps.w * vec3(0.1375, 0.125, 0.03);
}
