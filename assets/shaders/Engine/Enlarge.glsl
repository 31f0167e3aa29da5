// A page of dots on the whole screen. When its pixels don't fit the dots, one that lies on two of them takes a part of each: so all look equally large.
#pragma blend off
#pragma keywords UNEVEN

uniform vec4 _Dots;   // the dot in the screen's lower left corner, then how much of a dot one pixel is

varying vec2 share;

#ifdef VERTEX
void main()
{
    share = (_Dots.xy + texture0.xy * _ScreenSize.xy * _Dots.zw) / vec2(textureSize(_MainTex, 0));
    gl_Position = vec4(position.xy, 0.0, 1.0);
}
#else
void main()
{
#ifdef UNEVEN
    vec2 size = vec2(textureSize(_MainTex, 0)), dot = share * size, seam = floor(dot + 0.5);
    result = texture(_MainTex, (seam + clamp((dot - seam) / _Dots.zw, -0.5, 0.5)) / size);
#else
    result = texture(_MainTex, share);
#endif
}
#endif
