precision highp float;
#ifndef BLEND
#define BLEND
// One layer over another, both premultiplied. The mode is `layerBlendMode`, defined by the engine.
//
// s and d are both colours at full strength of the other: straight colours times `full`, the product of both alphas.
// So no mode divides by a small alpha, which would invent colours.
#ifndef layerBlendMode
#define layerBlendMode 0
#endif
uniform int alphaLocked;

float burn(float s, float d, float full) {
  return d >= full ? full : s <= 0.0 ? 0.0 : full - min((full - d) * full / s, full);
}
float dodge(float s, float d, float full) {
  return d <= 0.0 ? 0.0 : s >= full ? full : min(d * full / (full - s), full);
}

float blendChannel(float s, float d, float full) {
#if layerBlendMode == 3  // lighten
  return max(s, d);
#elif layerBlendMode == 4  // darken
  return min(s, d);
#elif layerBlendMode == 7  // colour burn
  return burn(s, d, full);
#elif layerBlendMode == 8  // linear burn
  return max(s + d - full, 0.0);
#elif layerBlendMode == 9  // colour dodge
  return dodge(s, d, full);
#elif layerBlendMode == 10  // linear dodge
  return min(s + d, full);
#elif layerBlendMode == 14  // vivid light
  return 2.0 * s <= full ? burn(2.0 * s, d, full) : dodge(2.0 * s - full, d, full);
#elif layerBlendMode == 15  // linear light
  return clamp(d + 2.0 * s - full, 0.0, full);
#elif layerBlendMode == 16  // pin light
  return 2.0 * s <= full ? min(d, 2.0 * s) : max(d, 2.0 * s - full);
#elif layerBlendMode == 17  // hard mix
  return s + d >= full ? full : 0.0;
#elif layerBlendMode == 18  // difference
  return abs(s - d);
#else
  if (full <= 0.0) return 0.0;
  float product = s * d / full;
#if layerBlendMode == 1 || layerBlendMode == 6  // multiply, ink
  return product;
#elif layerBlendMode == 2  // screen
  return s + d - product;
#elif layerBlendMode == 11  // overlay
  return 2.0 * d <= full ? 2.0 * product : 2.0 * (s + d - product) - full;
#elif layerBlendMode == 13  // hard light
  return 2.0 * s <= full ? 2.0 * product : 2.0 * (s + d - product) - full;
#elif layerBlendMode == 12  // soft light
  float bend = 2.0 * s <= full ? d - d * d / full : sqrt(d * full) - d;
  return d + (2.0 * s / full - 1.0) * bend;
#elif layerBlendMode == 19  // exclusion
  return s + d - 2.0 * product;
#else
  return s;
#endif
#endif
}

#if layerBlendMode >= 20 && layerBlendMode <= 23
float luminosity(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
float saturation(vec3 c) { return max(max(c.r, c.g), c.b) - min(min(c.r, c.g), c.b); }

// Moves a colour to another luminosity and back into what can be shown.
vec3 withLuminosity(vec3 c, float wanted, float full) {
  c += wanted - luminosity(c);
  float least = min(min(c.r, c.g), c.b), most = max(max(c.r, c.g), c.b);
  if (least < 0.0) c = wanted + (c - wanted) * wanted / max(wanted - least, 1e-6);
  if (most > full) c = wanted + (c - wanted) * (full - wanted) / max(most - wanted, 1e-6);
  return c;
}
vec3 withSaturation(vec3 c, float wanted) {
  float least = min(min(c.r, c.g), c.b), range = saturation(c);
  return range > 0.0 ? (c - least) * wanted / range : vec3(0.0);
}
#endif

vec3 blendColors(vec3 s, vec3 d, float full) {
#if layerBlendMode == 20  // hue
  return withLuminosity(withSaturation(s, saturation(d)), luminosity(d), full);
#elif layerBlendMode == 21  // saturation
  return withLuminosity(withSaturation(d, saturation(s)), luminosity(d), full);
#elif layerBlendMode == 22  // colour
  return withLuminosity(s, luminosity(d), full);
#elif layerBlendMode == 23  // luminosity
  return withLuminosity(d, luminosity(s), full);
#else
  return vec3(blendChannel(s.r, d.r, full), blendChannel(s.g, d.g, full), blendChannel(s.b, d.b, full));
#endif
}

vec4 blend(vec4 source, vec4 backdrop) {
  float free = 1.0 - float(alphaLocked);
#if layerBlendMode == 24  // erase
  return backdrop * (1.0 - source.a * free);
#elif layerBlendMode == 0
  return source * mix(backdrop.a, 1.0, free) + backdrop * (1.0 - source.a);
#else
  float full = source.a * backdrop.a;
  vec3 both = blendColors(source.rgb * backdrop.a, backdrop.rgb * source.a, full);
  vec4 result = vec4(source.rgb * (1.0 - backdrop.a) * free + backdrop.rgb * (1.0 - source.a) + both,
                     backdrop.a + source.a * (1.0 - backdrop.a) * free);
#if layerBlendMode == 6  // ink reaches its own colour and stays there, however often it is laid down
  vec3 darkest = min(source.rgb * backdrop.a, backdrop.rgb * source.a);
  if (full > 0.0) result.rgb = max(result.rgb, darkest / full * result.a);
#endif
  result.rgb = min(result.rgb, result.a);  // each was rounded in another way
  return result;
#endif
}
#endif
