// How lit each place of the ground is, for all that stands there: the nearness of torches (red), of lamps and windows (green), of a great
// fire (blue) and of what glows by itself (alpha: from the middle up altars, down fireflies). Drawings turn it into light.
#pragma blend off
#include QuarnFlat/Village/View

uniform vec4 _QuarnLitPlace;     // the upper left corner in map pixels of the screen, then one divided by the size
uniform vec4 _QuarnMapSize;
uniform vec4 _QuarnSky;
uniform vec4 _QuarnTorches[16];  // x, y, radius, strength
uniform int _QuarnTorchCount;
uniform vec4 _QuarnWildLights[16];
uniform int _QuarnWildCount;
uniform vec4 _QuarnEmitters[64];
uniform sampler2D _QuarnLight;
uniform sampler2D _QuarnOwners;

varying vec2 ground;

#ifdef VERTEX

void main()
{
    vec2 seen = _QuarnLitPlace.xy + texture0.xy / _QuarnLitPlace.zw;
    ground = onMap(seen);
    gl_Position = vec4(position.xy, 0.0, 1.0);
}

#else

// Seen aslant from above, circles are flat.
float far(vec4 light) { return length((ground - light.xy) * vec2(1.0, 1.25)) / light.z; }

void main()
{
    float torches = 0.0, fire = 0.0, altars = 0.0, fireflies = 0.0;
    for (int i = 0; i < _QuarnTorchCount; i++)
    {
        vec4 torch = _QuarnTorches[i];
        float away = far(torch);

        // A great fire lights a whole circle of people before it weakens.
        if (torch.z > 100.0) fire = max(fire, torch.w * (1.0 - away * away * sqrt(away)));
        else torches = max(torches, torch.w * (1.0 - away));
    }
    for (int i = 0; i < _QuarnWildCount; i++)
    {
        vec4 light = _QuarnWildLights[i];
        float near = max(0.0, 1.0 - far(light)) * light.w;
        altars += max(0.0, near);
        fireflies += max(0.0, -near);
    }
    vec2 at = ground / _QuarnMapSize.xy;
    at.y = 1.0 - at.y;
    int owner = int(texture(_QuarnOwners, at).r * 255.0 + 0.5);
    float lamps = owner > 0 && _QuarnSky.w > _QuarnEmitters[owner].z ? texture(_QuarnLight, at).r : 0.0;
    result = vec4(torches, lamps, fire, 0.5 + 0.5 * (altars > fireflies ? altars : -fireflies));
}

#endif
