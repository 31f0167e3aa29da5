// Every shader begins with this text. The engine puts the version and the keywords before it, and defines VERTEX or FRAGMENT.
// A shader holds both stages in one file: shared uniforms and `varying` values first, then `#ifdef VERTEX`, `#else`, `#endif`.

// What belongs to the camera. World coordinates: x to the right, y up, z away from a camera that is not turned.
layout(std140) uniform CameraBlock
{
    mat4 _ViewProjection;
    mat4 _View;
    mat4 _Projection;
    vec4 _CameraPlace;
    vec4 _ScreenSize;   // width and height in pixels, then one divided by each
    vec4 _FrameTime;    // x: seconds since the start
};

// Sprites come in world coordinates already: for them this is the identity.
uniform mat4 _Object;
uniform sampler2D _MainTex;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec4 color;
layout(location = 3) in vec4 texture0;   // sprites: the place in the texture, from 0 to 1
layout(location = 4) in vec4 texture1;
layout(location = 5) in vec4 texture2;
#define varying out

vec4 onScreen(vec3 local) { return _ViewProjection * (_Object * vec4(local, 1.0)); }

#else

#define varying in
out vec4 result;   // straight alpha

uniform vec4 _SunRay, _SunMap[3];
uniform vec4 _SunColor;   // the last part: how much a shadow takes away
uniform sampler2D _SunDepth;   // at each place how near four things around it are to the sun
uniform bool _ReceivesShadow;

// How much of the sun something takes away that stands before it, 0 to 1. The edges are soft.
float shadowed(vec3 place, vec3 normal)
{
    vec4 at = vec4(place + normal * 0.03, 1.0);
    vec3 map = vec3(dot(_SunMap[0], at), dot(_SunMap[1], at), dot(_SunMap[2], at));
    vec4 before = vec4(lessThan(texture(_SunDepth, map.xy), vec4(map.z - 0.001)));
    return all(greaterThan(map, vec3(0.0))) && all(lessThan(map, vec3(1.0))) ? dot(before, vec4(0.25)) : 0.0;
}

// What the sun gives to a place with this normal: its colour, less the shadow.
vec3 sunlight(vec3 place, vec3 normal)
{
    float slope = max(-dot(normal, _SunRay.xyz), 0.0);
    return _SunColor.rgb * slope * (_ReceivesShadow ? 1.0 - _SunColor.a * shadowed(place, normal) : 1.0);
}

#endif
