precision highp float;
uniform sampler2D inputImageTexture;
uniform sampler2D inputImageTexture1;  // what is erased
uniform vec4 color;
uniform vec4 color1;
uniform int alphaLocked;
varying vec2 at;

void main() {
  float erased = texture2D(inputImageTexture, at).a * color.a * (1.0 - float(alphaLocked));
  gl_FragColor = texture2D(inputImageTexture1, at) * color1 * (1.0 - erased);
}
