// The traveller's drawing: it faces the viewer, but lies in depth as if it stood upright.
#include QuarnOrbit/Dusk

uniform vec4 _Foot;

varying vec3 place;
varying vec2 share;

#ifdef VERTEX
void main()
{
    place = position;
    share = texture0.xy;
    gl_Position = onScreen(position);
}
#else
// How high above the foot.
float rise() { return dot(place - _Foot.xyz, vec3(_View[0][1], _View[1][1], _View[2][1])); }
#endif
