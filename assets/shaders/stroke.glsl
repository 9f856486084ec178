precision highp float;
#ifndef STROKE
#define STROKE
// How the parts of a stroke make up its paint. The engine defines, when there is something to do:
//   STROKE_MODE  how the alpha layer, the stroke's second shape, acts on the paint
//   WET          the backdrop is paint that hasn't dried
//   HAS_LEVEL    the contrast slider is up
//   GRAIN0 …     modes of the grains that are on
#ifndef STROKE_MODE
#define STROKE_MODE 0
#endif
#ifndef WET
#define WET 0
#endif

// The last stretch of a stroke lies in a small layer of its own, which ends somewhere on the canvas.
vec4 withOverlay(vec4 paint, sampler2D overlay, vec2 at, int mode) {
  vec2 inside = step(vec2(0.0), at) * step(at, vec2(1.0));
  vec4 tail = texture2D(overlay, at) * inside.x * inside.y;
  return mode == 25 ? max(paint, tail) : tail + paint * (1.0 - tail.a);
}

float steeper(float x, float middle, float slope) { return clamp((x - middle) * slope + middle, 0.0, 1.0); }

// What the paint's strength s is multiplied by where the mask's is m.
float strokeMask(float s, float m, float level, float wetOpacity) {
#if STROKE_MODE == 0
#ifdef HAS_LEVEL
  return s > 0.0 ? steeper(s, 0.25, 1.0 + 3.0 * level) / s : 0.0;
#else
  return 1.0;
#endif
#else
  m = steeper(m, 0.5, 1.0 + 15.0 * level * level);
#if STROKE_MODE == 2
  return m;
#elif STROKE_MODE == 7
  return mix(wetOpacity, 1.0, m);
#elif STROKE_MODE == 8
  return mix(1.0, wetOpacity, m);
#elif STROKE_MODE == 9
  return mix(wetOpacity, 1.0, smoothstep(0.0, 1.0, m));
#else
  if (s <= 0.0) return 0.0;
#if STROKE_MODE == 1
  return clamp(s * mix(1.5, 12.0, level), 0.0, 1.0) / s;
#elif STROKE_MODE == 3
  return clamp((s + m - 1.0) * mix(1.5, 12.0, level), 0.0, 1.0) / s;
#elif STROKE_MODE == 4  // overlay
  return (s < 0.5 ? 2.0 * s * m : 1.0 - 2.0 * (1.0 - s) * (1.0 - m)) / s;
#elif STROKE_MODE == 5  // colour burn
  return (1.0 - min((1.0 - s) / max(m, 0.001), 1.0)) / s;
#else  // vivid light
  return (m < 0.5 ? 1.0 - min((1.0 - s) / max(2.0 * m, 0.001), 1.0) : min(s / max(2.0 - 2.0 * m, 0.001), 1.0)) / s;
#endif
#endif
#endif
}

vec4 masked(vec4 paint, vec4 mask, float level, float wetOpacity) {
#if STROKE_MODE >= 10  // the colours of both, multiplied
  vec3 colors = (paint.a > 0.0 ? paint.rgb / paint.a : vec3(1.0)) * (mask.a > 0.0 ? mask.rgb / mask.a : vec3(1.0));
  float alpha = STROKE_MODE == 10 ? paint.a + mask.a - paint.a * mask.a : paint.a;
  return vec4(colors * alpha, alpha);
#else
  return paint * strokeMask(paint.a, mask.a, level, wetOpacity);
#endif
}

vec4 grained(vec4 paint, sampler2D grain, vec2 at, int hasColors, float factor, float gamma, int mode) {
  vec4 texel = texture2D(grain, at);
  float g = hasColors == 1 ? dot(texel.rgb, vec3(0.299, 0.587, 0.114)) : texel.a;
  if (gamma != 1.0) g = pow(g, gamma);
  if (mode == 0) return paint * mix(1.0, g, factor);
  vec3 c = paint.rgb;
  float a = paint.a;
  vec3 result = c * g;
  if (mode == 1) result = mix(2.0 * c * g, a - 2.0 * (a - c) * (1.0 - g), step(a, 2.0 * c));
  if (mode == 2) result = g < 0.5 ? 2.0 * c * g : a - 2.0 * (a - c) * (1.0 - g);
  if (mode == 3 || mode == 4)
    result = c + (2.0 * g - 1.0) * (g < 0.5 ? c - c * c / max(a, 0.001) : sqrt(c * a) - c);
  return vec4(mix(c, clamp(result, 0.0, a), factor), a);
}
#endif
