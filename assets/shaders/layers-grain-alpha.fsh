#include "blend.glsl"
#include "grains.glsl"
#include "region.glsl"
uniform sampler2D inputImageTexture;   // the layer
uniform sampler2D inputImageTexture1;  // what lies below it
uniform sampler2D inputImageTexture2;  // its alpha layer
uniform sampler2D inputImageTexture3;  // grains
uniform sampler2D inputImageTexture4;
uniform sampler2D inputImageTexture5;
uniform sampler2D inputImageTexture6;  // regions
uniform sampler2D inputImageTexture7;  // overlay
uniform sampler2D inputImageTexture8;  // overlay of the alpha layer
uniform vec4 color;
uniform vec4 color1;  // factors of the grains, wet opacity
uniform vec4 color2;  // gammas, contrast
uniform vec4 color3;  // region
varying vec2 at;
varying vec2 at4;

void main() {
  vec4 source = texture2D(inputImageTexture, at), mask = texture2D(inputImageTexture2, at);
#ifdef auxiliaryLayerBlendMode
  source = withOverlay(source, inputImageTexture7, at4, auxiliaryLayerBlendMode);
#endif
#ifdef auxiliaryAlphaLayerBlendMode
  mask = withOverlay(mask, inputImageTexture8, at4, auxiliaryAlphaLayerBlendMode);
#endif
  source = inRegion(source * color, inputImageTexture6, at, color3);
  source = grainsOfPaint(source, inputImageTexture3, inputImageTexture5, color1, color2);
  vec4 backdrop = texture2D(inputImageTexture1, at);
#if WET && STROKE_MODE >= 2  // see layers-alpha.fsh
  source = masked(source + backdrop * (1.0 - source.a), mask, color2.w, color1.w);
  gl_FragColor = grainOfStroke(source, inputImageTexture4, color1, color2);
#else
  source = grainOfStroke(masked(source, mask, color2.w, color1.w), inputImageTexture4, color1, color2);
  gl_FragColor = blend(source, backdrop);
#endif
}
