// The map itself in the light of the hour. QUARN_ASLANT is a view between its axes, QUARN_DARK everything from dusk to dawn.
#pragma blend off
#pragma keywords QUARN_ASLANT QUARN_DARK
#include QuarnFlat/Village/Lamplight

uniform vec4 _QuarnGroundLightPlace;
uniform sampler2D _QuarnGroundLight;
uniform float _PixelsPerUnit;
uniform vec4 _QuarnMapSize;   // its two sides, how far the land goes on beyond them, and how light it is there

varying vec2 share;
varying vec2 lit;
varying float day;   // 1 on the map, less beyond it

#ifdef VERTEX

void main()
{
    vec2 map = vec2(position.x, -position.y) * _PixelsPerUnit;
    vec2 seen = onView(map);
    share = texture0.xy;
    vec2 away = max(-map, map - _QuarnMapSize.xy);
    day = 1.0 - max(0.0, max(away.x, away.y)) / _QuarnMapSize.z;
    lit = (seen - _QuarnGroundLightPlace.xy) * _QuarnGroundLightPlace.zw;
    gl_Position = onScreen(position);
}

#else

// The ground turns with the view: between the axes the edges of its pixels are smoothed, else they stay sharp.
vec3 ink()
{
    vec2 size = vec2(textureSize(_MainTex, 0));
    vec2 texel = share * size;
#ifdef QUARN_ASLANT
    vec2 seam = floor(texel + 0.5);
    return texture(_MainTex, (seam + clamp((texel - seam) / fwidth(texel), -0.5, 0.5)) / size).rgb;
#else
    return texelFetch(_MainTex, ivec2(min(texel, size - 1.0)), 0).rgb;
#endif
}

void main()
{
    vec3 light = skylight() * max(day, _QuarnMapSize.w);
#ifdef QUARN_DARK
    light += texture(_QuarnGroundLight, lit).rgb * (2.0 * _QuarnSky.w);
    result = vec4(ink() * light + nightAir(), 1.0);
#else
    result = vec4(ink() * light, 1.0);
#endif
}

#endif
