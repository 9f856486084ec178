precision highp float;
#ifndef REGION
#define REGION
bool isBlack(vec3 c) { return max(max(abs(c.r), abs(c.g)), abs(c.b)) < 0.5 / 255.0; }

// Paint stays in the region where its stroke began: each has one colour in the mask, and fades with its alpha at a
// smooth edge. A stroke that began outside of all of them (alpha 0) may paint in any. Alpha below 0: no restriction.
vec4 inRegion(vec4 source, sampler2D mask, vec2 at, vec4 region) {
  vec4 here = texture2D(mask, at);
  // An edge's colour may be straight or premultiplied.
  bool same = isBlack(here.rgb - region.rgb) || isBlack(here.rgb * region.a - region.rgb * here.a);
  return source * (region.a < 0.0 ? 1.0 : same ? here.a : 0.0);
}
#endif
