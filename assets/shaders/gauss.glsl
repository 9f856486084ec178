precision highp float;
#ifndef GAUSS
#define GAUSS
uniform sampler2D inputImageTexture;
uniform vec4 color1;  // a texel along the direction, -, -, standard deviation in texels
varying vec2 at;

vec4 blurAlong(vec2 direction) {
  vec4 sum = vec4(0.0);
  float weights = 0.0;
  for (int i = -16; i <= 16; ++i) {
    float x = float(i), weight = exp(-x * x / (2.0 * color1.w * color1.w));
    sum += weight * texture2D(inputImageTexture, at + direction * x * color1.x);
    weights += weight;
  }
  return sum / weights;
}
#endif
