// Whatever is built begins like this: the nearest is seen, in the light of the dusk.
#pragma blend off
#pragma depth nearer
#pragma write depth
#include QuarnOrbit/Dusk

varying vec3 place;
varying vec3 facing;
varying vec2 share;

#ifdef VERTEX
void stand()
{
    place = (_Object * vec4(position, 1.0)).xyz;
    facing = mat3(_Object) * normal;
    share = texture0.xy;
    gl_Position = onScreen(position);
}
#endif
