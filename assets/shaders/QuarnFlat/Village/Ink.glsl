// A drawing of the village in the light of the hour. Colours are inks: they are multiplied with the sky, warmed by flames,
// and those of fire and lit glass keep their own light.
// Software renderers run both sides of every branch: what a picture does not need is left out by keywords. QUARN_DARK is
// everything from dusk to dawn, QUARN_CAMERA_TURN a house (QUARN_PLATE) that turns, QUARN_GLOW a drawing with a light of its own,
// QUARN_COVER one that hides whoever is watched, QUARN_HURT stands for somebody who lies hurt out of sight.
#pragma keywords QUARN_CAMERA_TURN:QUARN_PLATE QUARN_DARK QUARN_GLOW QUARN_COVER QUARN_HURT:QUARN_COVER
#include QuarnFlat/Village/Lamplight

uniform vec4 _QuarnGroundLightPlace;
uniform sampler2D _QuarnGroundLight;
uniform vec4 _QuarnEmitters[64];
uniform float _QuarnSurface;     // 1 walked on, 2 house front, 3 fire, 4 altar, 5 glowworm
uniform float _QuarnKeepsColour; // 1 for what fades without growing pale
uniform float _QuarnInkPass;
uniform vec4 _QuarnBend;
uniform vec4 _QuarnCelSources;
uniform vec4 _QuarnTurnPose;     // the view angle in steps, 16 from one bearing to the next
uniform vec4 _QuarnTurnSize;     // width and height of a cel
uniform vec4 _QuarnAtlasPhases;  // the second number counts the sets of eight cels
uniform sampler2D _QuarnTurning; // the cels between bearings
uniform float _QuarnFootSign;

// The watched figure as it looks now.
uniform sampler2D _QuarnTravellerTex;
uniform vec4 _QuarnPoseRect;
uniform vec4 _QuarnPoseAnchor;
uniform float _QuarnPoseFlip;

// The same of somebody who lies hurt out of sight, where, and how much the weather leaves to be seen.
uniform vec4 _QuarnHurtAt;
uniform sampler2D _QuarnHurtTex;
uniform vec4 _QuarnHurtRect;
uniform vec4 _QuarnHurtAnchor;
uniform float _QuarnHurtFlip;

varying vec2 share;
varying vec4 tint;
varying vec3 place;   // on the screen in map pixels: to the right, down, and the line on which the drawing stands

const float PixelsPerUnit = 32.0;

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
    vec2 seen = onView(map);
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

bool near(vec4 ink, vec3 wanted)
{
    vec3 apart = ink.rgb * 255.0 - wanted;
    return dot(apart, apart) <= 4.0;
}

float figureAt(sampler2D figure, vec4 rect, vec4 anchor, vec2 texel)
{
    if (any(lessThan(texel, rect.xy)) || any(greaterThanEqual(texel, rect.zw))) return 0.0;
    return step(0.9, texture(figure, texel * anchor.zw).a);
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
#ifdef QUARN_CAMERA_TURN
    return turningInk();
#else
    return texture(_MainTex, share);
#endif
}
#endif

// Who is watched, or lies hurt, shows through what covers him: a shade of himself with a light edge.
void showBehind(vec2 at, sampler2D figure, vec4 rect, vec4 anchor, float flip, float seen)
{
    vec2 foot = onView(at);
    if (place.z <= foot.y) return;
    vec2 texel = anchor.xy + (place.xy - foot) * vec2(flip, -1.0);
    if (figureAt(figure, rect, anchor, texel) < 0.5) return;
    float inside = figureAt(figure, rect, anchor, texel + vec2(1, 0)) * figureAt(figure, rect, anchor, texel - vec2(1, 0))
        * figureAt(figure, rect, anchor, texel + vec2(0, 1)) * figureAt(figure, rect, anchor, texel - vec2(0, 1));
    vec3 ink = texture(figure, texel * anchor.zw).rgb * max(_QuarnSky.rgb / Noon, vec3(0.5));
    result.rgb = mix(result.rgb, inside > 0.5 ? mix(result.rgb * 0.6, ink, 0.5) : mix(result.rgb, vec3(0.94, 0.87, 0.74), 0.75), seen);
}

#ifdef QUARN_GLOW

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
    vec3 light = skylight();
    vec3 air = vec3(0.0);
#ifdef QUARN_DARK
    // Who stands is lit as the ground before his feet is.
    bool stands = place.z < 1e5;
    float grain = texture(_QuarnGroundLight, (place.xy - _QuarnGroundLightPlace.xy) * _QuarnGroundLightPlace.zw).a;
    light += lamplight(stands ? vec2(place.x, place.z + 2.0) : place.xy, stands ? place.z - place.y : 0.0, grain) * _QuarnSky.w;
    air = nightAir();
#endif
#ifdef QUARN_GLOW
    if (!glows(ink))
#endif
    ink.rgb = ink.rgb * light + air;
    result = ink * tint;
    if (place.z < 1e5 && tint.a < 1.0 && _QuarnKeepsColour < 0.5)
    {
        // Who fades in bad weather first takes on the colour of the air.
        result.rgb = mix(vec3(0.55, 0.6, 0.7) * light + air, result.rgb, tint.a);
        result.a = ink.a * smoothstep(0.0, 0.6, tint.a);
    }
#ifdef QUARN_COVER
    showBehind(_QuarnViewer.xy, _QuarnTravellerTex, _QuarnPoseRect, _QuarnPoseAnchor, _QuarnPoseFlip, 1.0);
#ifdef QUARN_HURT
    showBehind(_QuarnHurtAt.xy, _QuarnHurtTex, _QuarnHurtRect, _QuarnHurtAnchor, _QuarnHurtFlip, _QuarnHurtAt.z);
#endif
#endif
}

#endif
