#pragma once
class View;

// If the drawing on the canvas is a daily activity, a notice says what there is to draw.
void showActivityOnCanvas(View& screen);
