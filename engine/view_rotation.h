#pragma once
// How the host shows the canvas on the screen: nibs and patterns keep their angle to the hand, whatever way up it lies.

void Engine_SetViewRotation(float radians);  // clockwise
