#pragma once
// For packages whose previews are stored as they are shown, not as they were drawn.

#include <QString>

#include "document/orientation.h"

// Both previews of a plain package. If one of them can't be read, neither is turned.
[[nodiscard]] bool turnPreviews(const QString& package, Orientation orientation);

Orientation simplifyOrientation(Orientation from, Orientation to);
Orientation realOrientation(Orientation from, Orientation applied);
