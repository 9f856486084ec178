#pragma once
// A progressive JPEG paints its picture in scans, each as much work as the whole picture. Programs write a dozen; a
// small file with thousands would keep a worker busy for minutes, so it is refused before it is decoded.

#include <QIODevice>

inline constexpr int kMostJpegScans = 100;
bool hasTooManyScans(QIODevice& jpeg);  // from where it stands, and it stands there again afterwards
