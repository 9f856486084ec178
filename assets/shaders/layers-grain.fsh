#include "blend.glsl"
#include "grains.glsl"
#include "region.glsl"
uniform sampler2D inputImageTexture;   // the layer
uniform sampler2D inputImageTexture1;  // what lies below it
uniform sampler2D inputImageTexture2;  // grains
uniform sampler2D inputImageTexture3;
uniform sampler2D inputImageTexture4;
uniform sampler2D inputImageTexture5;  // regions
uniform sampler2D inputImageTexture6;  // overlay
uniform vec4 color;
uniform vec4 color1;  // factors of the grains, wet opacity
uniform vec4 color2;  // gammas, contrast
uniform vec4 color3;  // region
varying vec2 at;
varying vec2 at4;

void main() {
  vec4 source = texture2D(inputImageTexture, at);
#ifdef auxiliaryLayerBlendMode
  source = withOverlay(source, inputImageTexture6, at4, auxiliaryLayerBlendMode);
#endif
  source = inRegion(source * color, inputImageTexture5, at, color3);
  source = grainsOfPaint(source, inputImageTexture2, inputImageTexture4, color1, color2);
  source = grainOfStroke(masked(source, vec4(1.0), color2.w, color1.w), inputImageTexture3, color1, color2);
  gl_FragColor = blend(source, texture2D(inputImageTexture1, at));
}
