#pragma once
// Reads the picture of a drawing for a sheet. Values in, values out: this is for workers.

#include <QDateTime>

#include "document/folders/drawing_entry.h"

enum class ThumbnailSize { Cell, Screen };

struct Thumbnail {
  QImage picture;  // turned as the drawing is shown. Null: there is none, or its file still has the known date
  QDateTime date;  // of that file
};

QString packageOf(const DrawingEntry& drawing);  // the path itself for one that has none

// A package holds a small and a large picture. Where the wanted one is missing or damaged the other stands in, and for
// both its layers.
Thumbnail readThumbnail(const DrawingEntry& drawing, ThumbnailSize size, const QDateTime& known = {});
