#pragma once
// Photoshop documents as drawings: in their layers where these can be shown, and as their merged picture otherwise.

#include "document/formats/import.h"

inline constexpr qint64 kLongestPsd = qint64(4) << 30;  // bytes; its lengths have 32 bits
Imported packageFromPsd(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress);
