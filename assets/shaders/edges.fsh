// White where the paint ends. Soft rims count as ends, too, or a soft brush would have none.
precision highp float;
uniform sampler2D inputImageTexture;
uniform vec4 color;
uniform vec4 color1;  // a texel
varying vec2 at;

float shape(float x, float y) { return texture2D(inputImageTexture, at + vec2(x, y) * color1.xy).a; }

void main() {
  float a = shape(-1.0, -1.0), b = shape(0.0, -1.0), c = shape(1.0, -1.0), d = shape(-1.0, 0.0), e = shape(0.0, 0.0),
        f = shape(1.0, 0.0), g = shape(-1.0, 1.0), h = shape(0.0, 1.0), i = shape(1.0, 1.0);
  float most = max(max(max(a, b), max(c, d)), max(max(e, f), max(max(g, h), i)));
  float least = min(min(min(a, b), min(c, d)), min(min(e, f), min(min(g, h), i)));
  gl_FragColor = color * (smoothstep(0.25, 0.75, most) - smoothstep(0.25, 0.75, least));
}
