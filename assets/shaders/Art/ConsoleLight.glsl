// What a console throws back: a rim as long as somebody can do something there (red), and its own light while he does (green).
#include Engine/Picture

#ifndef VERTEX
const vec3 phosphor = vec3(0.616, 0.816, 0.686);

// Without the soft shadow on the floor.
float solid(vec2 at) { return smoothstep(0.5, 0.95, texture(_MainTex, at).a); }

float around(float texels)
{
    vec2 far = texels / vec2(textureSize(_MainTex, 0)), near = 0.7071 * far;
    float found = max(max(solid(share + vec2(far.x, 0.0)), solid(share - vec2(far.x, 0.0))), max(solid(share + vec2(0.0, far.y)), solid(share - vec2(0.0, far.y))));
    return max(found, max(max(solid(share + near), solid(share - near)), max(solid(share + vec2(near.x, -near.y)), solid(share + vec2(-near.x, near.y)))));
}

void main()
{
    float own = solid(share), rim = max(0.9 * around(2.5) * tint.r, tint.g * (0.22 * around(5.0) + 0.16 * around(7.5) + 0.10 * around(10.0)));
    vec3 lit = texture(_MainTex, share).rgb * 1.7 + 0.12 * phosphor;
    result = vec4(mix(phosphor, lit, own), mix(rim, tint.g, own));
}
#endif
