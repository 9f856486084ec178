#include "texture-rule.glsl"

void main() {
  float alpha = texturedDab() * paint.a;
  gl_FragColor = vec4(paint.rgb * alpha, alpha);
}
