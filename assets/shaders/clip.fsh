// Keeps the paint inside a shape, or makes it uneven by a noise. Only the alpha of the second picture counts: without
// one it is 1 everywhere.
precision highp float;
uniform sampler2D inputImageTexture;
uniform sampler2D inputImageTexture1;
uniform vec4 color;  // 0 shape, 1 noise; strength of the noise
varying vec2 at;
varying vec2 at1;

void main() {
  float shape = texture2D(inputImageTexture1, at1).a;
  gl_FragColor = texture2D(inputImageTexture, at) * mix(1.0, shape, mix(1.0, color.y, color.x));
}
