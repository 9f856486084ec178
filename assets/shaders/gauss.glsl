precision highp float;
#ifndef GAUSS
#define GAUSS
// How far it looks in texels. The engine defines what the deviation needs.
#ifndef reach
#define reach 16
#endif
uniform sampler2D inputImageTexture;
uniform vec4 color1;  // a texel along the direction; standard deviations in texels: of red, of green, of the others
varying vec2 at;

vec4 blurAlong(vec2 direction) {
  vec4 sum = texture2D(inputImageTexture, at), weights = vec4(1.0);
  // Each weight follows from the one before, which spares an exponential for each texel.
  vec4 ratio = exp(-0.5 / (color1.yzww * color1.yzww)), weight = vec4(1.0);
  vec4 square = ratio * ratio;
  for (int i = 1; i <= reach; ++i) {
    weight *= ratio;
    ratio *= square;
    vec2 far = direction * float(i) * color1.x;
    sum += weight * (texture2D(inputImageTexture, at + far) + texture2D(inputImageTexture, at - far));
    weights += 2.0 * weight;
  }
  return sum / weights;
}
#endif
