// Black and white dashes that wander along a line.
precision highp float;
uniform vec4 color;  // width and height of the view in pixels, how far they have wandered, 300 / pixels in a point

void main() {
  // In waves that zigzag: straight ones would leave lines along them without dashes.
  vec2 place = gl_FragCoord.xy / max(color.x, 1.0) * color.w;
  float zigzag = 8.0 * abs(fract((place.x - place.y) / 8.0) - 0.5);
  float dash = fract(place.x + place.y + 0.3 * zigzag + color.z);
  gl_FragColor = vec4(vec3(step(0.5, dash)), 1.0);
}
