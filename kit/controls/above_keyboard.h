#pragma once
// Keyboards on the screen cover its lower part.

#include "kit/view.h"

// A card in the middle of its superview, on which something is typed, rises above them: as far as it has to, but never
// out of sight.
void stayAboveKeyboard(View& card);
