precision highp float;
#ifndef GAUSS
#define GAUSS
// How far it looks in texels. The engine defines what the deviation needs.
#ifndef reach
#define reach 16
#endif
uniform sampler2D inputImageTexture;
uniform vec4 color1;  // a texel along the direction, -, -, standard deviation in texels
varying vec2 at;

vec4 blurAlong(vec2 direction) {
  vec4 sum = texture2D(inputImageTexture, at);
  float weights = 1.0;
  for (int i = 1; i <= reach; ++i) {
    float x = float(i), weight = exp(-x * x / (2.0 * color1.w * color1.w));
    vec2 far = direction * x * color1.x;
    sum += weight * (texture2D(inputImageTexture, at + far) + texture2D(inputImageTexture, at - far));
    weights += 2.0 * weight;
  }
  return sum / weights;
}
#endif
