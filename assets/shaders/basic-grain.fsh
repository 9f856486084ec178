#include "grains.glsl"
uniform sampler2D inputImageTexture;
uniform sampler2D inputImageTexture1;  // grains
uniform sampler2D inputImageTexture2;
uniform sampler2D inputImageTexture3;
uniform vec4 color;
uniform vec4 color1;  // factors of the grains
uniform vec4 color2;  // gammas
varying vec2 at;

void main() {
  vec4 paint = texture2D(inputImageTexture, at) * color;
  paint = grainsOfPaint(paint, inputImageTexture1, inputImageTexture3, color1, color2);
  gl_FragColor = grainOfStroke(paint, inputImageTexture2, color1, color2);
}
