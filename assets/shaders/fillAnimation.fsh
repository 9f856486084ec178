// The view as it was before a fill: a circle grows from the point of the fill and uncovers what is new.
precision highp float;
uniform sampler2D inputImageTexture;
uniform vec4 color;   // the view's size in pixels
uniform vec4 color1;  // centre in pixels, how far it is from 0 to 1, larger side of the sheet
varying vec2 at;

void main() {
  float radius = 1.5 * color1.z * color1.w, soft = 0.02 * color1.w;
  float inside = 1.0 - smoothstep(radius - soft, radius, distance(at * color.xy, color1.xy));
  gl_FragColor = (1.0 - inside) * texture2D(inputImageTexture, at);
}
