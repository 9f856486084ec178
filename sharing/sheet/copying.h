#pragma once
// An export on its way to the place that the user has chosen, which may be a slow disk. All of it arrives, or nothing.
// For workers; a Watchdog can give it up.

#include <QString>

class Files;

// Answers where it lies; empty: it couldn't be written. A file there is replaced, and so is a package. A folder never
// is: the new one gets a number. A PNG becomes a PDF if the place is called so.
[[nodiscard]] QString copyToPlace(const QString& exported, const QString& place, const Files& files);
