#pragma once
#include "kit/view.h"

// Texts that are keys of the localised table give way to what they stand for, in the whole tree, and become smaller
// rather than cut where another language needs more room. A controller's view is localised when it has been loaded;
// later it might meet words of the user that happen to be keys.
void localizeViewHierarchy(View& root);

// After a change of the language: shows the texts that stand on the screen in the new one.
void redrawInNewLanguage(View& root);
