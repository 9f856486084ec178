#pragma once
class View;

bool isActivityOnCanvas();
// If it is a daily activity, a notice says what there is to draw.
void showActivityOnCanvas(View& screen);
