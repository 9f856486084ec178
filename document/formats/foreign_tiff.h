#pragma once
// TIFF files that the toolkit calls damaged, or shows wrongly: of printers' inks, with one channel after the other, of
// whole numbers with 32 bits, transparent ones, and large ones in one piece.

#include <QIODevice>
#include <QImage>

// From its start. Both leave the file where it stood.
bool isForeignTiff(QIODevice& file);
QImage readForeignTiff(QIODevice& file);  // not turned yet. Null: it is damaged, or more foreign still
