attribute vec2 position;
attribute vec2 texCoord;
attribute vec4 colorPointer;
uniform mat4 projection;
uniform mat4 modelView;
varying vec2 dab;
varying vec4 paint;  // straight

void main() {
  dab = texCoord;
  paint = colorPointer;
  gl_Position = projection * modelView * vec4(position, 0.0, 1.0);
}
