#pragma once
// JPEG files of four printers' inks. The toolkit mixes them without looking at their profile, which turns a calm green
// into a glaring one.

#include <QIODevice>
#include <QImage>

// From where the file stands; at least as large as asked for, or its own size. Null: it is damaged.
QImage readJpegOfInks(QIODevice& file, QSize atLeast);
