// Black and white dashes that wander along a line.
precision highp float;
uniform vec4 color;  // width and height of the view in pixels, how far they have wandered, 300 / pixels in a point

void main() {
  vec2 pixel = gl_FragCoord.xy;
  float dash = fract((pixel.x + pixel.y) / max(color.x, 1.0) * color.w + color.z);
  gl_FragColor = vec4(vec3(step(0.5, dash)), 1.0);
}
