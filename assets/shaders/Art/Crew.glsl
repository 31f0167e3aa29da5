// Somebody in dyed cloth. `_Cloth` and `_Hat` are pictures of the same size that hold these alone, undyed. Without a dye all stays as painted.
uniform sampler2D _Cloth, _Hat;
uniform vec4 _SkinColor, _HatColor;

#include Engine/Picture

#ifndef VERTEX
void main()
{
    vec4 painted = texture(_MainTex, share), cloth = texture(_Cloth, share), hat = texture(_Hat, share);
    vec3 dyed = mix(painted.rgb, cloth.rgb * _SkinColor.rgb, cloth.a * _SkinColor.a);
    result = vec4(mix(dyed, hat.rgb * _HatColor.rgb, hat.a * _HatColor.a), painted.a) * tint;
}
#endif
