// Between the map and what the screen shows of it, both in map pixels, to the right and down.
uniform vec4 _QuarnViewAxes;     // cosine and sine of the view angle

vec2 onMap(vec2 seen)
{
    return vec2(seen.x * _QuarnViewAxes.x + seen.y * _QuarnViewAxes.y, seen.y * _QuarnViewAxes.x - seen.x * _QuarnViewAxes.y);
}

vec2 onView(vec2 map)
{
    return vec2(map.x * _QuarnViewAxes.x - map.y * _QuarnViewAxes.y, map.y * _QuarnViewAxes.x + map.x * _QuarnViewAxes.y);
}
