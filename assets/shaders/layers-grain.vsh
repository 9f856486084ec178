attribute vec2 position;
attribute vec2 texCoord;
attribute vec2 texCoord1;
attribute vec2 texCoord2;
attribute vec2 texCoord3;
attribute vec2 texCoord4;
uniform mat4 projection;
uniform mat4 modelView;
varying vec2 at;
varying vec2 at1;
varying vec2 at2;
varying vec2 at3;
varying vec2 at4;

void main() {
  at = texCoord;
  at1 = texCoord1;
  at2 = texCoord2;
  at3 = texCoord3;
  at4 = texCoord4;
  gl_Position = projection * modelView * vec4(position, 0.0, 1.0);
}
