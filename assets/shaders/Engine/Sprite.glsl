// A picture times a colour.
varying vec2 share;
varying vec4 tint;

#ifdef VERTEX
void main()
{
    share = texture0.xy;
    tint = color;
    gl_Position = onScreen(position);
}
#else
void main() { result = texture(_MainTex, share) * tint; }
#endif
