#pragma once
// Photoshop documents as drawings: in their layers where these can be shown, and as their merged picture otherwise.

#include "document/formats/import.h"

Imported packageFromPsd(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress);
