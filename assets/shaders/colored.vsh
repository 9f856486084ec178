attribute vec2 position;
attribute vec2 texCoord;
attribute vec4 colorPointer;
uniform mat4 projection;
uniform mat4 modelView;
varying vec2 dab;
varying vec4 paint;  // straight
varying vec4 premultipliedPaint;

void main() {
  dab = texCoord;
  paint = colorPointer;
  premultipliedPaint = vec4(colorPointer.rgb * colorPointer.a, colorPointer.a);
  gl_Position = projection * modelView * vec4(position, 0.0, 1.0);
}
