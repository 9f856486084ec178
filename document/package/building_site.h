#pragma once
// A package is built somewhere else and then takes its place in one step, which works only within one disk.

#include <QString>

// A new private folder on the disk of `folder`: a scratch folder if that lies there, else a hidden one in `folder`.
// Empty when there is no room for it. The caller removes it.
QString makeBuildingSite(const QString& folder);
void removeBuildingSites(const QString& folder);  // those that a killed process left; at the start
