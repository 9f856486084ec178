attribute vec2 position;
attribute vec2 texCoord;
uniform mat4 projection;
uniform mat4 modelView;
varying vec2 at;

void main() {
  at = texCoord;
  gl_Position = projection * modelView * vec4(position, 0.0, 1.0);
}
