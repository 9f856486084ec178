#include "gauss.glsl"

void main() { gl_FragColor = blurAlong(vec2(1.0, 0.0)); }
