#include "region.glsl"
uniform sampler2D inputImageTexture;
uniform sampler2D inputImageTexture1;  // what is erased
uniform sampler2D inputImageTexture2;  // regions
uniform vec4 color;
uniform vec4 color2;  // region
uniform int alphaLocked;
varying vec2 at;

void main() {
  vec4 stroke = inRegion(texture2D(inputImageTexture, at), inputImageTexture2, at, color2);
  float erased = stroke.a * color.a * (1.0 - float(alphaLocked));
  gl_FragColor = texture2D(inputImageTexture1, at) * (1.0 - erased);
}
