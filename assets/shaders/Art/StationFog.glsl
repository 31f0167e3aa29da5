// What nobody can see: the colours of the mesh as they are, clear towards the eye and black beyond.
varying vec4 tint;

#ifdef VERTEX
void main()
{
    tint = color;
    gl_Position = onScreen(position);
}
#else
void main() { result = tint; }
#endif
