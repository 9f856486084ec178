#pragma once
// JPEG files that the toolkit shows wrongly. It mixes four printers' inks without looking at their profile, which turns
// a calm green into a glaring one, and paints grey what is missing at the end.

#include <QIODevice>
#include <QImage>

// From where the file stands; at least as large as asked for, or its own size. Null: it is damaged.
QImage readJpegOfInks(QIODevice& file, QSize atLeast);

// Of a file without its end mark, from where it stands, and it stands there again afterwards.
bool hasAllPixels(QIODevice& jpeg);
