#include "blend.glsl"
#include "stroke.glsl"
#include "region.glsl"
uniform sampler2D inputImageTexture;   // the layer
uniform sampler2D inputImageTexture1;  // what lies below it
uniform sampler2D inputImageTexture2;  // regions
uniform sampler2D inputImageTexture3;  // overlay
uniform vec4 color;
uniform vec4 color1;  // -, contrast, -, wet opacity
uniform vec4 color2;  // region
varying vec2 at;
varying vec2 overlayAt;

void main() {
  vec4 source = texture2D(inputImageTexture, at);
#ifdef auxiliaryLayerBlendMode
  source = withOverlay(source, inputImageTexture3, overlayAt, auxiliaryLayerBlendMode);
#endif
  source = inRegion(source * color, inputImageTexture2, at, color2);
  gl_FragColor = blend(masked(source, vec4(1.0), color1.y, color1.w), texture2D(inputImageTexture1, at));
}
