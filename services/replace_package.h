#pragma once
// How a directory takes the place of an older one, and what of that one survives it.

#include <functional>

#include "services/files.h"

// Moves what must stay out of a package that is about to be deleted, into its successor. False: something is still in
// it, so it isn't deleted.
using Rescue = std::function<bool(const QString& old, const QString& successor)>;

// As the members of Files of these names.
[[nodiscard]] bool replacePackage(const Files& files, const QString& path, const QString& builtBeside,
                                  const Rescue& rescue);
void restoreReplaced(const QString& folder, const Rescue& rescue);
