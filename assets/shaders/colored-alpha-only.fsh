// For strokes that keep their strongest dab: the colour goes straight and is multiplied by what is there then.
precision highp float;
uniform sampler2D inputImageTexture;
varying vec2 dab;
varying vec4 paint;

void main() { gl_FragColor = vec4(paint.rgb, paint.a * texture2D(inputImageTexture, dab).a); }
