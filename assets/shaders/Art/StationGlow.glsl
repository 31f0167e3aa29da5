// The light that a lamp throws around itself: warm, and red in an emergency, when it swells a little every two seconds.
#pragma blend add
uniform float _HobrinStationActive;
uniform float _HobrinStationEmergency;
uniform float _HobrinStationTime;

varying vec2 away;   // 1 at the edges

#ifdef VERTEX

void main()
{
    away = position.xy * 2.0;
    gl_Position = onScreen(position);
}

#else

const vec3 flame = vec3(1.0, 0.580, 0.094), alarm = vec3(0.878, 0.188, 0.110);

void main()
{
    float near = max(0.0, 1.0 - length(away));
    float swell = 1.0 + 0.1 * _HobrinStationEmergency * sin(_HobrinStationTime * 3.14159);
    result = vec4(mix(flame, alarm, _HobrinStationEmergency), near * near * 0.45 * swell * _HobrinStationActive);
}

#endif
