// A drawing of the village in the light of the hour. Colours are inks: they are multiplied with the sky, warmed by flames,
// and those of fire and lit glass keep their own light.
// Software renderers run both sides of every branch: what a picture does not need is left out by keywords. QUARN_GROUND is
// the map itself, QUARN_ASLANT the map between the axes, QUARN_CAMERA_TURN a house (QUARN_PLATE) that turns, QUARN_DARK everything from dusk to dawn.
#pragma keywords QUARN_CAMERA_TURN:QUARN_PLATE QUARN_GROUND QUARN_ASLANT QUARN_DARK

uniform vec4 _QuarnMapSize;
uniform vec4 _QuarnViewAxes;     // cosine and sine of the view angle
uniform vec4 _QuarnSky;          // factors for red, green and blue, then the darkness
uniform vec4 _QuarnViewer;       // where the traveller stands, and the time
uniform vec4 _QuarnTorches[16];  // x, y, radius, strength
uniform int _QuarnTorchCount;
uniform vec4 _QuarnWildLights[16];
uniform int _QuarnWildCount;
uniform vec4 _QuarnEmitters[64];
uniform vec4 _QuarnStrike;       // where lightning struck, and how bright it still is
uniform float _QuarnSurface;     // 1 walked on, 2 house front, 3 fire, 4 altar, 5 glowworm
uniform float _QuarnSolidCover;
uniform float _QuarnInkPass;
uniform vec4 _QuarnBend;
uniform vec4 _QuarnCelSources;
uniform vec4 _QuarnTurnPose;     // the view angle in steps, 16 from one bearing to the next
uniform vec4 _QuarnTurnSize;     // width and height of a cel
uniform vec4 _QuarnAtlasPhases;  // the second number counts the sets of eight cels
uniform sampler2D _QuarnTurning; // the cels between bearings
uniform float _QuarnFootSign;
uniform sampler2D _QuarnLight;
uniform sampler2D _QuarnOwners;

// The watched figure as it looks now.
uniform sampler2D _QuarnTravellerTex;
uniform vec4 _QuarnPoseRect;
uniform vec4 _QuarnPoseAnchor;
uniform float _QuarnPoseFlip;

varying vec2 share;
varying vec4 tint;
varying vec3 place;   // on the screen in map pixels: to the right, down, and the line on which the drawing stands

const float PixelsPerUnit = 32.0;
const vec3 Noon = vec3(1.7, 1.57, 1.41);

// Inks with a light of their own.
const vec3 Ember = vec3(232, 132, 60), Flame = vec3(255, 210, 122), Pane = vec3(93, 116, 128), Jade = vec3(169, 204, 168);

// The heart and the edge of a flame.
const vec3 Snow = vec3(252, 245, 224), Rowan = vec3(168, 76, 61);

#ifdef VERTEX

// "Relief" has corners and a picture of its own.
#ifndef RELIEF

void main()
{
    // Figures are spread along z by the line on which they stand; what lies on the ground is far behind them.
    vec2 map = vec2(position.x, -position.y) * PixelsPerUnit;
    vec2 seen = vec2(map.x * _QuarnViewAxes.x - map.y * _QuarnViewAxes.y, map.y * _QuarnViewAxes.x + map.x * _QuarnViewAxes.y);
    place = vec3(seen, position.z > 2.5 ? 1e6 : -1000.0 * position.z);
    share = texture0.xy;
    tint = color;
    vec3 at = position;
    if (_QuarnBend.z != 0.0)
    {
        float high = clamp((place.z - seen.y + _QuarnBend.y) * _QuarnBend.z, 0.0, 1.0);
        at.xy += vec2(_QuarnViewAxes.x, _QuarnViewAxes.y) * (_QuarnBend.x * high * _QuarnBend.w);
    }
    gl_Position = _QuarnInkPass > 1.5 ? vec4(2.0, 2.0, 2.0, 1.0) : onScreen(at);
}

#endif

#else

float chance(vec2 at)
{
    vec3 p = fract(vec3(at.xyx) * 0.1031);
    p += dot(p, p.yzx + 33.33);
    return fract((p.x + p.y) * p.z);
}

float hills(vec2 at)
{
    vec2 cell = floor(at);
    vec2 t = smoothstep(0.0, 1.0, at - cell);
    return mix(mix(chance(cell), chance(cell + vec2(1, 0)), t.x), mix(chance(cell + vec2(0, 1)), chance(cell + vec2(1, 1)), t.x), t.y);
}

vec2 onMap(vec2 seen)
{
    return vec2(seen.x * _QuarnViewAxes.x + seen.y * _QuarnViewAxes.y, seen.y * _QuarnViewAxes.x - seen.x * _QuarnViewAxes.y);
}

bool near(vec4 ink, vec3 wanted)
{
    vec3 apart = ink.rgb * 255.0 - wanted;
    return dot(apart, apart) <= 4.0;
}

// Warmth at a point of the ground, `rise` pixels above it, in five steps with ragged edges.
float warmth(vec2 ground, float rise, float grain)
{
    float warm = 0.0;
    float high = max(0.0, rise - 22.0) * 0.9;
    for (int i = 0; i < _QuarnTorchCount; i++)
    {
        vec4 torch = _QuarnTorches[i];
        vec2 apart = (ground - torch.xy) * vec2(1.0, 1.25);

        // A great fire lights a whole circle of people, and what hangs above them, before it weakens.
        bool great = torch.z > 100.0;
        float up = great ? 0.4 * high : high;
        float far = sqrt(dot(apart, apart) + up * up) / torch.z;
        warm = max(warm, torch.w * (1.0 - (great ? far * far * sqrt(far) : far)));
    }
    vec2 at = ground / _QuarnMapSize.xy;
    at.y = 1.0 - at.y;
    int owner = int(texture(_QuarnOwners, at).r * 255.0 + 0.5);
    if (owner > 0 && _QuarnSky.w > _QuarnEmitters[owner].z) warm = max(warm, texture(_QuarnLight, at).r - high / 60.0);
    if (warm <= 0.0) return 0.0;
    return max(0.0, floor(warm * 5.0 + grain) / 5.0);
}

float figureAt(vec2 texel)
{
    if (any(lessThan(texel, _QuarnPoseRect.xy)) || any(greaterThanEqual(texel, _QuarnPoseRect.zw))) return 0.0;
    return step(0.9, texture(_QuarnTravellerTex, texel * _QuarnPoseAnchor.zw).a);
}

// The ground turns with the view: between the axes the edges of its pixels are smoothed, else they stay sharp.
vec4 groundInk()
{
    vec2 size = vec2(textureSize(_MainTex, 0));
    vec2 texel = share * size;
#ifdef QUARN_ASLANT
    vec2 seam = floor(texel + 0.5);
    return texture(_MainTex, (seam + clamp((texel - seam) / fwidth(texel), -0.5, 0.5)) / size);
#else
    return texelFetch(_MainTex, ivec2(min(texel, size - 1.0)), 0);
#endif
}

// While the view turns, a house shows the cels that lie between two bearings. They stand in rows below each other,
// in the column of the bearing before them.
vec4 turningInk()
{
    vec2 cels = vec2(8.0, _QuarnAtlasPhases.y);
    vec2 within = vec2(share.x, 1.0 - share.y) * cels;
    float phase = floor(within.y);
    within = fract(within);
    float between = floor(float(textureSize(_QuarnTurning, 0).y) / (_QuarnTurnSize.y * _QuarnAtlasPhases.y) + 0.5);
    float angle = (_QuarnTurnPose.x + _QuarnTurnPose.y) / 16.0 * (_QuarnFootSign < 0.0 ? -1.0 : 1.0);
    float steps = between + 1.0;
    float pose = mod(floor(angle * steps + 0.5), 8.0 * steps);
    float bearing = floor(pose / steps);
    float row = pose - bearing * steps;
    if (row < 0.5) return texture(_MainTex, vec2((bearing + within.x) / 8.0, 1.0 - (phase + within.y) / cels.y));
    return texture(_QuarnTurning, vec2((bearing + within.x) / 8.0, 1.0 - (phase * between + row - 1.0 + within.y) / (cels.y * between)));
}

#ifdef RELIEF
vec4 inkHere();
#else
vec4 inkHere()
{
#if defined(QUARN_GROUND)
    return groundInk();
#elif defined(QUARN_CAMERA_TURN)
    return turningInk();
#else
    return texture(_MainTex, share);
#endif
}
#endif

// Who is watched shows through what covers him: a shade of himself with a light edge.
void showBehind()
{
    vec2 foot = vec2(_QuarnViewer.x * _QuarnViewAxes.x - _QuarnViewer.y * _QuarnViewAxes.y, _QuarnViewer.y * _QuarnViewAxes.x + _QuarnViewer.x * _QuarnViewAxes.y);
    if (place.z <= foot.y) return;
    vec2 texel = _QuarnPoseAnchor.xy + (place.xy - foot) * vec2(_QuarnPoseFlip, -1.0);
    if (figureAt(texel) < 0.5) return;
    float inside = figureAt(texel + vec2(1, 0)) * figureAt(texel - vec2(1, 0)) * figureAt(texel + vec2(0, 1)) * figureAt(texel - vec2(0, 1));
    vec3 figure = texture(_QuarnTravellerTex, texel * _QuarnPoseAnchor.zw).rgb * max(_QuarnSky.rgb / Noon, vec3(0.5));
    result.rgb = inside > 0.5 ? mix(result.rgb * 0.6, figure, 0.5) : mix(result.rgb, vec3(0.94, 0.87, 0.74), 0.75);
}

// What glows by itself in the dark: charged altars cool and green, fireflies small and yellow. Round the traveller eyes
// get used to the night.
vec3 wildGlow(vec2 ground, float grain)
{
    vec3 glow = vec3(0.26, 0.29, 0.33) * max(0.0, floor(5.0 - length((ground - _QuarnViewer.xy) * vec2(1.0, 1.25)) / 13.0 + grain) / 4.0);
    for (int i = 0; i < _QuarnWildCount; i++)
    {
        vec4 light = _QuarnWildLights[i];
        float near = abs(light.w) * (1.0 - length((ground - light.xy) * vec2(1.0, 1.25)) / light.z);
        if (near > 0.0) glow += floor(near * 4.0 + grain) / 4.0 * (light.w > 0.0 ? vec3(0.22, 0.6, 0.45) : vec3(0.55, 0.5, 0.12));
    }
    return glow;
}

#ifndef QUARN_GROUND

// Fire and lit glass keep their own light; so do the runes of altars, and glowworms altogether.
bool glows(inout vec4 ink)
{
    if (ink.a < 0.99) return false;
    if (near(ink, Ember) || near(ink, Flame) || _QuarnSurface > 4.5 || _QuarnSurface > 3.5 && near(ink, Jade)) return true;
    if (_QuarnSurface > 2.5 && _QuarnSurface < 3.5 && (near(ink, Snow) || near(ink, Rowan))) return true;
    if (_QuarnSurface < 1.5 || !near(ink, Pane) || _QuarnSky.w <= _QuarnEmitters[int(_QuarnCelSources.x)].z) return false;
    ink.rgb = Flame / 255.0;
    return true;
}

#endif

void main()
{
    vec4 ink = inkHere();
    if (ink.a < 0.01) discard;
    vec3 light = _QuarnSky.rgb / Noon + _QuarnStrike.z * 0.9;
    vec3 air = vec3(0.0);
#ifdef QUARN_DARK
#ifdef QUARN_GROUND
    const bool onGround = true;
#else
    bool onGround = place.z > 1e5;
#endif
    float rise = onGround ? 0.0 : max(0.0, place.z - place.y);
    vec2 ground = onMap(onGround ? place.xy : vec2(place.x, place.z + 2.0));
    vec2 pixel = floor(onGround ? ground : place.xy);
    float grain = 0.7 * hills(pixel / 4.0) + 0.3 * chance(floor(pixel / 2.0));
    light += (vec3(0.80, 0.50, 0.08) * warmth(ground, rise, grain) + wildGlow(ground, grain)) * _QuarnSky.w;
    air = vec3(4.0, 9.0, 32.0) / 255.0 * _QuarnSky.w;
#endif
#ifdef QUARN_GROUND
    result = vec4(ink.rgb * light + air, ink.a) * tint;
#else
    if (!glows(ink)) ink.rgb = ink.rgb * light + air;
    result = ink * tint;
    if (place.z < 1e5 && tint.a < 1.0)
    {
        // Who fades in bad weather first takes on the colour of the air.
        result.rgb = mix(vec3(0.55, 0.6, 0.7) * light + air, result.rgb, tint.a);
        result.a = ink.a * smoothstep(0.0, 0.6, tint.a);
    }
    if (_QuarnSolidCover > 0.5) showBehind();
#endif
}

#endif
