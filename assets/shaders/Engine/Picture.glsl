// Whatever shows a picture begins like this: the place in it, and a colour.
varying vec2 share;
varying vec4 tint;

#ifdef VERTEX
void main()
{
    share = texture0.xy;
    tint = color;
    gl_Position = onScreen(position);
}
#endif
