#pragma once
// What a JPEG file says of itself before it is decoded. A progressive one paints its picture in scans, each as much
// work as the whole picture. Programs write a dozen; a small file with thousands would keep a worker busy for minutes.

#include <QIODevice>

struct JpegOutline {
  int scans = 0, colors = 0;  // the scans are counted until they are too many
  bool isWhole = false;       // decoders paint what is missing grey, and call it a success
};
JpegOutline outlineOfJpeg(QIODevice& jpeg);  // from where it stands, and it stands there again afterwards

inline constexpr int kMostJpegScans = 100;
inline bool hasTooManyScans(QIODevice& jpeg) { return outlineOfJpeg(jpeg).scans > kMostJpegScans; }
