// Lays the air of the night over everything.
uniform vec4 _QuarnViewAxes;
uniform vec4 _QuarnAirPicturePlace;
uniform sampler2D _QuarnAirPicture;
uniform float _PixelsPerUnit;

varying vec2 share;

#ifdef VERTEX
void main()
{
    vec2 map = vec2(position.x, -position.y) * _PixelsPerUnit;
    vec2 seen = vec2(map.x * _QuarnViewAxes.x - map.y * _QuarnViewAxes.y, map.y * _QuarnViewAxes.x + map.x * _QuarnViewAxes.y);
    share = (seen - _QuarnAirPicturePlace.xy) * _QuarnAirPicturePlace.zw;
    gl_Position = onScreen(position);
}
#else
void main() { result = texture(_QuarnAirPicture, share); }
#endif
