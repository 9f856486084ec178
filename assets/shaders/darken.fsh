#include "blend.glsl"
// Lays paint over itself once more along its edges, inside its shape and uneven by a noise. The engine defines, when
// there is something to do: BANDS 2, NOISE.
uniform sampler2D inputImageTexture;   // the paint
uniform sampler2D inputImageTexture1;  // what it is laid over
uniform sampler2D inputImageTexture2;  // two bands along the edges, in red and in green
uniform sampler2D inputImageTexture3;  // the shape
uniform sampler2D inputImageTexture4;  // noise of the first band
uniform sampler2D inputImageTexture5;  // and of the second
uniform vec4 color;                    // opacities of the bands, strengths of their noise
varying vec2 at;
varying vec2 at1;
varying vec2 at2;

void main() {
  vec4 paint = texture2D(inputImageTexture, at), result = texture2D(inputImageTexture1, at);
  vec2 strength = texture2D(inputImageTexture2, at).rg * texture2D(inputImageTexture3, at).a * color.rg;
#ifdef NOISE
  vec2 noise = vec2(texture2D(inputImageTexture4, at1).a, texture2D(inputImageTexture5, at2).a);
  strength *= mix(vec2(1.0), noise, color.ba);
#endif
#ifdef BANDS
  result = blend(paint * strength.x, result);
  gl_FragColor = blend(paint * strength.y, result);
#else
  gl_FragColor = blend(paint * (strength.x + strength.y), result);
#endif
}
