#pragma once
// Pictures of stored drawings, made from their layer files.

#include <QImage>
#include <QString>

#include "document/orientation.h"

// All visible layers on top of each other; null when there is no background layer.
QImage flattenPackage(const QString& package);
QImage layerOfPackage(const QString& package, int layer);  // null: hidden, empty or missing

// Pictures kept beside the drawings: scaled until the shorter side has this length, and left out of backups.
bool saveImage(const QImage& image, const QString& path, double shorterSide);
bool saveThumbnailFromImage(const QImage& image, const QString& path);
bool AddSkipBackupAttributeToItemAtURL(const QString& path);
