attribute vec2 position;
attribute vec2 texCoord;
attribute vec2 texCoord1;
uniform mat4 projection;
uniform mat4 modelView;
varying vec2 at;
varying vec2 at1;

void main() {
  at = texCoord;
  at1 = texCoord1;
  gl_Position = projection * modelView * vec4(position, 0.0, 1.0);
}
