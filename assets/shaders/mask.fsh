// A colour, or a picture tinted by it, where the mask is opaque. Alpha 0 means that there is no picture.
precision highp float;
uniform sampler2D inputImageTexture;
uniform sampler2D inputImageTexture1;
uniform vec4 color;
varying vec2 at;
varying vec2 at1;

void main() {
  vec4 source = color.a > 0.0 ? texture2D(inputImageTexture, at) * vec4(color.rgb, 1.0) : vec4(color.rgb, 1.0);
  gl_FragColor = source * texture2D(inputImageTexture1, at1).a;
}
