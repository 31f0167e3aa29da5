// For each place in the sun's map what four places around it hold.
#pragma blend off

#ifdef VERTEX
void main() { gl_Position = vec4(position.xy, 0.0, 1.0); }
#else
float depth(int x, int y) { return texelFetch(_MainTex, clamp(ivec2(gl_FragCoord.xy) + ivec2(x, y), ivec2(0), textureSize(_MainTex, 0) - 1), 0).r; }

void main() { result = vec4(depth(-2, -2), depth(2, -2), depth(-2, 2), depth(2, 2)); }
#endif
