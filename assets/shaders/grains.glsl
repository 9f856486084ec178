#include "stroke.glsl"
uniform ivec3 grainFormats;  // 1: the texture has colours
varying vec2 at1;
varying vec2 at2;
varying vec2 at3;

// Grains 0 and 2 thin the paint before its mask, grain 1 the finished stroke.
vec4 grainsOfPaint(vec4 paint, sampler2D grain0, sampler2D grain2, vec4 factors, vec4 gammas) {
#ifdef GRAIN0
  paint = grained(paint, grain0, at1, grainFormats.x, factors.x, gammas.x, GRAIN0);
#endif
#ifdef GRAIN2
  paint = grained(paint, grain2, at3, grainFormats.z, factors.z, gammas.z, GRAIN2);
#endif
  return paint;
}
vec4 grainOfStroke(vec4 paint, sampler2D grain1, vec4 factors, vec4 gammas) {
#ifdef GRAIN1
  paint = grained(paint, grain1, at2, grainFormats.y, factors.y, gammas.y, GRAIN1);
#endif
  return paint;
}
