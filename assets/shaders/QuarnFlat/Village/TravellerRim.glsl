// A light rim round the traveller.
#include Engine/Picture

uniform vec4 _QuarnPoseRect;   // his drawing in its sheet, in texels

#ifndef VERTEX
bool solid(ivec2 at)
{
    bool inside = all(greaterThanEqual(vec2(at), _QuarnPoseRect.xy)) && all(lessThan(vec2(at), _QuarnPoseRect.zw));
    return inside && texelFetch(_MainTex, at, 0).a > 0.9;
}

void main()
{
    ivec2 at = ivec2(share * vec2(textureSize(_MainTex, 0)));
    bool beside = solid(at + ivec2(1, 0)) || solid(at - ivec2(1, 0)) || solid(at + ivec2(0, 1)) || solid(at - ivec2(0, 1));
    if (solid(at) || !beside) discard;
    result = vec4(0.94, 0.87, 0.74, 1.0);
}
#endif
