// For what belongs to one picture of a station: in a window where each of its pixels has one of the screen for itself,
// all of it moves to the nearest whole one, the sky beneath it, too.
#pragma keywords STATION_SHARP
uniform vec4 _Corner;   // of that picture the upper left one, in the world

#ifdef VERTEX

void keepWholePixels()
{
#ifdef STATION_SHARP
    vec2 corner = (0.5 + 0.5 * (_ViewProjection * vec4(_Corner.xy, 0.0, 1.0)).xy) * _ScreenSize.xy;
    gl_Position.xy += (floor(corner + 0.5) - corner) * 2.0 * _ScreenSize.zw;
#endif
}

#endif
