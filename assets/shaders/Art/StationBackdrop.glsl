// Calm space under the windows of the station: a cool haze and quiet stars that drift. An emergency tints the haze.
uniform float _HobrinStationEmergency;
uniform float _HobrinStationTime;

varying vec2 place;   // in the world

#ifdef VERTEX

void main()
{
    place = (_Object * vec4(position, 1.0)).xy;
    gl_Position = onScreen(position);
}

#else

const vec3 deep = vec3(0.027, 0.102, 0.149), haze = vec3(0.122, 0.322, 0.388), wine = vec3(0.353, 0.165, 0.220);
const vec3 birch = vec3(0.953, 0.863, 0.729), pale = vec3(0.655, 0.675, 0.788);
const float drift = 0.02;

vec4 chance(vec2 cell)
{
    vec4 p = fract(cell.xyxy * vec4(0.1031, 0.1030, 0.0973, 0.1099));
    p += dot(p, p.wzxy + 33.33);
    return fract((p.xxyz + p.yzzw) * p.zywx);
}

// At most one star in each cell, far enough from its edge to be whole.
vec3 stars(vec2 at, float side, float largest)
{
    vec2 cell = floor(at / side);
    vec4 luck = chance(cell);
    vec2 away = at - (cell + 0.12 + 0.76 * luck.xy) * side;
    float bright = pow(luck.z, 7.0);
    float radius = largest * (0.3 + 0.7 * bright);
    float edge = fwidth(at.x);
    return mix(birch, pale, luck.w) * (0.25 + 0.75 * bright) * (1.0 - smoothstep(radius - edge, radius + edge, length(away)));
}

void main()
{
    float fold = 0.5 + 0.5 * sin(place.x * 0.9 - place.y * 1.3 + sin(place.y * 0.7 + place.x * 0.4));
    vec3 air = mix(deep, mix(haze, wine, _HobrinStationEmergency), fold * fold);
    vec2 at = place + vec2(_HobrinStationTime * drift, 0.0);
    result = vec4(air + stars(mat2(0.8, 0.6, -0.6, 0.8) * at, 0.11, 0.011) + stars(at + 7.3, 0.34, 0.019), 1.0);
}

#endif
