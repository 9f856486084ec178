// A dab with a texture. How deep the tool reaches into the texture comes with each dab.
attribute vec2 position;
attribute vec2 texCoord;
attribute vec2 texCoord1;
attribute vec4 colorPointer;
attribute vec4 colorPointer1;
uniform mat4 projection;
uniform mat4 modelView;
uniform vec4 color2;  // contrast of the tooth, its gamma
varying vec2 dab;
varying vec2 grain;
varying vec4 paint;  // straight
varying vec2 tooth;  // depth, softness

void main() {
  dab = texCoord;
  grain = texCoord1;
  paint = colorPointer;
  tooth = vec2(colorPointer1.x, mix(0.45, 0.03, pow(clamp(color2.x, 0.0, 1.0), max(color2.y, 0.01))));
  gl_Position = projection * modelView * vec4(position, 0.0, 1.0);
}
