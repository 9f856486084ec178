#include "gauss.glsl"

void main() { gl_FragColor = blurAlong(vec2(0.0, 1.0)); }
