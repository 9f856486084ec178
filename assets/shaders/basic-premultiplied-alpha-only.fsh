precision highp float;
uniform sampler2D inputImageTexture;
uniform vec4 color;
varying vec2 at;

void main() { gl_FragColor = color * texture2D(inputImageTexture, at).a; }
