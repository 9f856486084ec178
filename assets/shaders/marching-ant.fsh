// Black and white dashes that wander along a line.
precision highp float;
varying vec2 at;     // how many dashes of each colour lead here
uniform vec4 color;  // how far they have wandered

void main() { gl_FragColor = vec4(vec3(step(0.5, fract(at.x - color.x))), 1.0); }
