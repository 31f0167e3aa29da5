// Lays the air of the night over everything.
#include QuarnFlat/Village/View

uniform vec4 _QuarnAirPicturePlace;
uniform sampler2D _QuarnAirPicture;
uniform float _PixelsPerUnit;

varying vec2 share;

#ifdef VERTEX
void main()
{
    vec2 map = vec2(position.x, -position.y) * _PixelsPerUnit;
    vec2 seen = onView(map);
    share = (seen - _QuarnAirPicturePlace.xy) * _QuarnAirPicturePlace.zw;
    gl_Position = onScreen(position);
}
#else
void main() { result = texture(_QuarnAirPicture, share); }
#endif
