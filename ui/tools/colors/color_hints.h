#pragma once
// What the colour bar tells a newcomer.

class View;

namespace color_hints {

// One at each opening of the bar. Its buttons may be missing.
void showBarHelp(View& bar, View* paletteButton, View* pinButton);
void dismissBarHelp();
void showPickColorHelp(View& interface);  // after a colour was mixed by hand

// What the user has done, and needn't be told any more.
void colorWasLongPressed();
void palettesWereOpened();
void barWasPinned();
void colorWasPicked();  // from the drawing

}  // namespace color_hints
