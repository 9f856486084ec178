precision highp float;
#ifndef REGION
#define REGION
// Paint stays in the region where its stroke began: each has one colour in the mask. A stroke that began outside of all
// of them (alpha 0) may paint in any. Alpha below 0: no restriction.
vec4 inRegion(vec4 source, sampler2D mask, vec2 at, vec4 region) {
  vec4 here = texture2D(mask, at);
  vec4 difference = abs(here - region);
  bool same = max(max(difference.r, difference.g), max(difference.b, difference.a)) < 0.5 / 255.0;
  bool allowed = region.a < 0.0 || (region.a > 0.0 ? same : here.a > 0.5);
  return allowed ? source : vec4(0.0);
}
#endif
