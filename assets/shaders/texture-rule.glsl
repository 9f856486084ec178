precision highp float;
#ifndef TEXTURE_RULE
#define TEXTURE_RULE
// How a texture shapes a dab. All of it works on single values: the dab's strength and that of the texture.
uniform sampler2D inputImageTexture;   // dab
uniform sampler2D inputImageTexture1;  // texture
uniform vec4 color;                    // -, mode, whether the texture has colours, whether it is inverted
uniform vec4 color1;                   // -, gamma, how much weaker the rim reaches, whether the texture is on
varying vec2 dab;
varying vec2 grain;
varying vec4 paint;
varying vec2 tooth;

// The engine defines the mode, so that only its own formula is computed.
#ifndef textureMode
#define textureMode int(color.y + 0.5)
#endif

float textureBlend(float d, float t) {
  int mode = textureMode;
  if (mode == 0) return min(d, t);
  if (mode == 1) return d * t;
  if (mode == 2) return 1.0 - min((1.0 - d) / max(t, 0.001), 1.0);
  if (mode == 3) return max(d + t - 1.0, 0.0);
  if (mode == 4) return max(d, t);
  if (mode == 5) return d + t - d * t;
  if (mode == 6) return min(d / max(1.0 - t, 0.001), 1.0);
  if (mode == 7) return min(d + t, 1.0);
  if (mode == 8) return d < 0.5 ? 2.0 * d * t : 1.0 - 2.0 * (1.0 - d) * (1.0 - t);
  if (mode == 9) return t < 0.5 ? d - (1.0 - 2.0 * t) * d * (1.0 - d) : d + (2.0 * t - 1.0) * (sqrt(d) - d);
  if (mode == 10) return t < 0.5 ? 2.0 * d * t : 1.0 - 2.0 * (1.0 - d) * (1.0 - t);
  if (mode == 11)
    return t < 0.5 ? 1.0 - min((1.0 - d) / max(2.0 * t, 0.001), 1.0) : min(d / max(2.0 - 2.0 * t, 0.001), 1.0);
  if (mode == 12) return clamp(d + 2.0 * t - 1.0, 0.0, 1.0);
  if (mode == 13) return t < 0.5 ? min(d, 2.0 * t) : max(d, 2.0 * t - 1.0);
  if (mode == 14) return abs(d - t);
  if (mode == 15) return d + t - 2.0 * d * t;
  return d + t < 1.0 ? 0.0 : 1.0;
}

// The tool touches the peaks first: what lies deeper than it reaches stays free of paint.
float toothOfPaper(float d, float t) {
  float soft = tooth.y, valley = 1.0 - t;
  float reach = tooth.x * mix(1.0, d, color1.z) * (1.0 + 2.0 * soft) - soft;
  float ramp = clamp((reach - valley + soft) / (2.0 * soft), 0.0, 1.0);
  if (textureMode < 19) ramp = ramp * ramp * (3.0 - 2.0 * ramp);
  if (textureMode == 18 || textureMode == 19) ramp *= mix(t, 1.0, tooth.x);
  return ramp;
}

float texturedDab() {
  float d = texture2D(inputImageTexture, dab).a;
  if (textureMode > 20) return d;
  vec4 texel = texture2D(inputImageTexture1, grain);
  float t = mix(texel.a, dot(texel.rgb, vec3(0.299, 0.587, 0.114)), color.z);
  t = mix(t, 1.0 - t, color.w);
#ifndef plainGamma
  t = pow(t, 1.0 / max(color1.y, 0.01));
#endif
  // Beyond 1 there is more ink than the tool's thin places can hold back.
  if (textureMode > 16) return mix(d, min(d * max(tooth.x, 1.0), 1.0) * toothOfPaper(d, t), color1.w);
  return d > 0.0 ? mix(d, textureBlend(d, t), tooth.x * color1.w) : 0.0;
}
#endif
