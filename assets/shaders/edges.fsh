// Where the paint ends: two bands, one in red and one in green. Soft rims count as ends, too, or a soft brush would
// have none. The engine defines BANDS when it wants the second one.
precision highp float;
uniform sampler2D inputImageTexture;
uniform vec4 color;
uniform vec4 color1;  // a point; how far each band reaches to both sides, in points
varying vec2 at;

float shape(float x, float y) { return texture2D(inputImageTexture, at + vec2(x, y) * color1.xy).a; }

float end(float middle, float far) {
  float a = shape(-far, -far), b = shape(0.0, -far), c = shape(far, -far), d = shape(-far, 0.0), f = shape(far, 0.0),
        g = shape(-far, far), h = shape(0.0, far), i = shape(far, far);
  float most = max(max(max(a, b), max(c, d)), max(max(middle, f), max(max(g, h), i)));
  float least = min(min(min(a, b), min(c, d)), min(min(middle, f), min(min(g, h), i)));
  return smoothstep(0.25, 0.75, most) - smoothstep(0.25, 0.75, least);
}

void main() {
  float middle = shape(0.0, 0.0), near = end(middle, 1.0);
  vec2 far = vec2(end(middle, color1.z), 0.0);
#ifdef BANDS
  far.y = end(middle, color1.w);
#endif
  far *= step(1.5, color1.zw);
  gl_FragColor = color * vec4(near + far, 0.0, 1.0);
}
