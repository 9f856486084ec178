#pragma once
// Xlib would end the process in the midst of the call that finds the display gone. That may be the driver's, which
// draws the window and could give no pixels of the drawing back before it has ended. So calls go on without a display,
// and the toolkit's loop finds out once more.

constexpr unsigned kSecondsWithoutDisplay = 60;  // then the process ends: a driver may wait for ever

void letX11CallsEnd();
