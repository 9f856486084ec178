#pragma once
#include "kit/view.h"

// The program's own words pass tr() where they are written. What a view shows is never looked up: it may be the user's,
// and happen to be a key.

// Texts of the whole tree become smaller rather than cut, where another language needs more room.
void fitTexts(View& root);

// After a change of the language: shows the texts that stand on the screen in the new one.
void redrawInNewLanguage(View& root);
