// For strokes that keep their strongest dab, as colored-alpha-only.fsh.
#include "texture-rule.glsl"

void main() { gl_FragColor = vec4(paint.rgb, texturedDab() * paint.a); }
