// Somebody in dyed cloth. `_Cloth` is a second picture of the same size that holds the cloth alone, undyed. Without a dye all stays as painted.
uniform sampler2D _Cloth;
uniform vec4 _SkinColor;

#include Engine/Picture

#ifndef VERTEX
void main()
{
    vec4 painted = texture(_MainTex, share), cloth = texture(_Cloth, share);
    result = vec4(mix(painted.rgb, cloth.rgb * _SkinColor.rgb, cloth.a * _SkinColor.a), painted.a) * tint;
}
#endif
