#pragma once
// A short help text in a popover at a view: at most once a run, and `maxCount` times in all.

#include "kit/view.h"

struct VeskHelp {
  // The message is a key of the text tables. While another text is shown, that one leaves first and the answer is yes.
  static bool showHelpForKey(const QString& key, const QString& message, View& anchor, qint64 maxCount);
};
