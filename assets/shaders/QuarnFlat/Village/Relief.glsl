// A solid thing of the plain view, in the light of the village's drawings. It lies as the map does, so the view turns round it.
#pragma depth nearer
#pragma write depth
#define RELIEF
#include QuarnFlat/Village/Ink

uniform float _QuarnRelief;      // 1 for what is solid; less lets it sink into the ground
uniform float _QuarnMirror;
uniform vec4 _QuarnSourceFrame;  // where the foot point is in the drawing's sheet, and one divided by its size
uniform vec4 _QuarnTrim;         // the drawing's edges round the foot point
uniform sampler2D _QuarnJoinery; // boards that the drawing does not show

#ifdef VERTEX

void main()
{
    // The map from above, and the height over it; what is high is drawn up the screen.
    vec3 stands = (_Object * vec4(position.x * _QuarnMirror, position.yz, 1.0)).xyz;
    vec2 map = vec2(stands.x, -stands.y) * PixelsPerUnit;
    float high = -stands.z * PixelsPerUnit * _QuarnRelief;
    vec2 seen = onView(map);
    place = vec3(seen.x, seen.y - high, seen.y);
    share = texture0.xy;
    tint = color;
    gl_Position = _ViewProjection * vec4(stands.xy + vec2(-_QuarnViewAxes.y, _QuarnViewAxes.x) * (high / PixelsPerUnit), 0.0, 1.0);
    // Deeper than any map: of two points on one line of sight the nearer one is higher and stands lower on the screen.
    gl_Position.z = -(seen.y + high) / 8192.0;
}

#else

vec4 inkHere()
{
    // A board is seen from one side only.
    if (gl_FrontFacing == _QuarnMirror < 0.0) discard;
    if (share.x < -512.0)
    {
        ivec2 at = ivec2(vec2(-1024.0 - share.x, 1.0 - share.y) * 96.0);
        return texelFetch(_QuarnJoinery, ivec2(at.x, textureSize(_QuarnJoinery, 0).y - 1 - at.y), 0);
    }
    if (any(lessThan(share, _QuarnTrim.xy)) || any(greaterThanEqual(share, _QuarnTrim.zw))) discard;
    return texture(_MainTex, (_QuarnSourceFrame.xy + share) * _QuarnSourceFrame.zw);
}

#endif
