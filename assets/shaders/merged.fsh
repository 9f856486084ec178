// What gives a picture when it is simply laid over what was below it.
precision highp float;
uniform sampler2D inputImageTexture;   // the picture
uniform sampler2D inputImageTexture1;  // what was below
uniform sampler2D inputImageTexture2;  // the paint that made the difference: its alpha
varying vec2 at;

void main() {
  float alpha = texture2D(inputImageTexture2, at).a;
  vec3 seenThrough = texture2D(inputImageTexture1, at).rgb * (1.0 - alpha);
  gl_FragColor = vec4(clamp(texture2D(inputImageTexture, at).rgb - seenThrough, 0.0, alpha), alpha);
}
