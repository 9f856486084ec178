// The sheet over the table, in one go: blending with what is there already takes the processor twice as long.
precision highp float;
uniform sampler2D inputImageTexture;
uniform vec4 color;  // of the table
varying vec2 at;

void main() {
  vec4 sheet = texture2D(inputImageTexture, at);
  gl_FragColor = sheet + (1.0 - sheet.a) * color;
}
