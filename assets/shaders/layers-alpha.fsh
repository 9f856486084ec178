#include "blend.glsl"
#include "stroke.glsl"
#include "region.glsl"
uniform sampler2D inputImageTexture;   // the layer
uniform sampler2D inputImageTexture1;  // what lies below it
uniform sampler2D inputImageTexture2;  // its alpha layer
uniform sampler2D inputImageTexture3;  // regions
uniform sampler2D inputImageTexture4;  // overlay
uniform sampler2D inputImageTexture5;  // overlay of the alpha layer
uniform vec4 color;
uniform vec4 color1;  // -, contrast, -, wet opacity
uniform vec4 color2;  // region
varying vec2 at;
varying vec2 at1;

void main() {
  vec4 source = texture2D(inputImageTexture, at), mask = texture2D(inputImageTexture2, at);
#ifdef auxiliaryLayerBlendMode
  source = withOverlay(source, inputImageTexture4, at1, auxiliaryLayerBlendMode);
#endif
#ifdef auxiliaryAlphaLayerBlendMode
  mask = withOverlay(mask, inputImageTexture5, at1, auxiliaryAlphaLayerBlendMode);
#endif
  source = inRegion(source * color, inputImageTexture3, at, color2);
  vec4 backdrop = texture2D(inputImageTexture1, at);
#if WET && STROKE_MODE >= 2
  // Wet paint collects without its mask; the mask of all of it acts on the whole.
  gl_FragColor = masked(source + backdrop * (1.0 - source.a), mask, color1.y, color1.w);
#else
  gl_FragColor = blend(masked(source, mask, color1.y, color1.w), backdrop);
#endif
}
