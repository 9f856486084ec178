precision highp float;
uniform sampler2D inputImageTexture;
varying vec2 dab;
varying vec4 premultipliedPaint;

void main() { gl_FragColor = premultipliedPaint * texture2D(inputImageTexture, dab).a; }
