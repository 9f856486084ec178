#pragma once
// TIFF files that the toolkit calls damaged, or shows wrongly: of printers' inks, with one channel after the other, or
// of whole numbers with 32 bits.

#include <QIODevice>
#include <QImage>

// From its start. Both leave the file where it stood.
bool isForeignTiff(QIODevice& file);
QImage readForeignTiff(QIODevice& file);  // not turned yet. Null: it is damaged, or more foreign still
