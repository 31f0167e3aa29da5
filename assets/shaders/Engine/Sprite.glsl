// A picture times a colour.
#include Engine/Picture

#ifndef VERTEX
void main() { result = texture(_MainTex, share) * tint; }
#endif
