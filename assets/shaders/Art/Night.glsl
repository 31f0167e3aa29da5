// What nobody can see has the lobby's `--backdrop`, and for spectators the black that lies beside their picture.
// As constants they cost nothing: with a colour from outside, a processor that draws needs a twelfth more for the whole screen.
#pragma keywords STATION_WATCHED
#ifdef STATION_WATCHED
const vec3 night = vec3(0.0);
#else
const vec3 night = vec3(4.0, 27.0, 24.0) / 255.0;
#endif
