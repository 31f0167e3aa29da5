// The village's drawings as they are, for devices that fail with everything else: the hour darkens them, and no more.
uniform vec4 _QuarnSky;
uniform float _QuarnInkPass;   // edges are left out

varying vec2 share;
varying vec4 tint;

#ifdef VERTEX
void main()
{
    share = texture0.xy;
    tint = color;
    gl_Position = _QuarnInkPass > 1.5 ? vec4(2.0, 2.0, 2.0, 1.0) : onScreen(position);
}
#else
void main()
{
    result = texture(_MainTex, share) * tint;
    result.rgb *= clamp(_QuarnSky.rgb / vec3(1.7, 1.57, 1.41), 0.3, 1.0);
}
#endif
