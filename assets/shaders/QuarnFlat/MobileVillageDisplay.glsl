// The world of a handheld, drawn at half its size and spread over the screen.
#pragma blend off

varying vec2 share;

#ifdef VERTEX
void main()
{
    share = texture0.xy;
    gl_Position = vec4(position.xy, 0.0, 1.0);
}
#else
void main() { result = texture(_MainTex, share); }
#endif
