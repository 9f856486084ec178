#pragma once
// Pictures of stored drawings, made from their layer files.

#include <QImage>
#include <QString>

// All visible layers on top of each other; null when there is no background layer.
QImage flattenPackage(const QString& package);
QImage layerOfPackage(const QString& package, int layer);  // null: hidden, empty or missing

// Turned as the drawing is shown: 0 not, 1 by π, 2 by π/2, 3 by −π/2.
QImage turnImage(const QImage& image, int orientation);

// Pictures kept beside the drawings: scaled until the shorter side has this length, and left out of backups.
bool saveImage(const QImage& image, const QString& path, double shorterSide);
bool saveThumbnailFromImage(const QImage& image, const QString& path);
bool AddSkipBackupAttributeToItemAtURL(const QString& path);
