#pragma once
// What could be read of a damaged drawing is opened, and saved, as a copy beside it. The copy bears a mark of what it
// was rescued from: whoever opens the damaged drawing again gets the same copy, with all that was painted on it since.

#include "document/package/package.h"

struct RescuedCopy {
  QString mark;
  QString package;  // empty: there is none yet
  OpenedPackage opened;
};
// Wherever the user has moved it by now, but not from the Trash. For workers.
RescuedCopy readRescuedCopy(const QString& damagedPackage, const OpenedPackage& damaged, TooLarge tooLarge);

void becomeCopy(DrawingPackage& damaged, const QString& mark);
