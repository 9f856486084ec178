#pragma once
// How a plain package tells that its drawing is turned. Its layers stay as they were drawn.

#include <QString>
#include <optional>

#include "document/orientation.h"

// `previews`: for packages whose previews are stored as they are shown, by how much to turn those. All of it happens,
// or nothing.
[[nodiscard]] bool updateImageOrientationAtPath(const QString& package, Orientation orientation,
                                                std::optional<Orientation> previews = {});

// One turn after another, as packages with such previews count them.
Orientation simplifyOrientationFrom(Orientation from, Orientation to);
Orientation realOrientationFrom(Orientation from, Orientation applied);
