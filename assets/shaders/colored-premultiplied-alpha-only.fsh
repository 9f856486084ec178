precision highp float;
uniform sampler2D inputImageTexture;
varying vec2 dab;
varying vec4 paint;

void main() {
  float alpha = paint.a * texture2D(inputImageTexture, dab).a;
  gl_FragColor = vec4(paint.rgb * alpha, alpha);
}
