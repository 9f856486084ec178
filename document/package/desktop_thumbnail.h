#pragma once
// A package is a directory, of which no file manager can make a picture. It shows the one that it finds in the
// desktop's shared cache of thumbnails. For workers.

#include <QImage>
#include <QString>

// Turned as the drawing is shown; null: there is none.
QImage uprightThumbnail(const QString& package);
QImage uprightPreview(const QString& package);  // half as large as the drawing

QString desktopThumbnailPath(const QString& package);
void publishDesktopThumbnail(const QString& package);  // it holds until the package changes
