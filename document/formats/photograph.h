#pragma once
// Pictures of cameras, scanners and other programs as the canvas takes them: upright, in its colours, and no larger
// than it can be. For workers.

#include <QImageReader>
#include <variant>

// Half as large, as often as it takes: photographs have more pixels than a canvas with several layers can have.
QSize fittingSize(QSize picture, int longestSide);

bool canBeRead(QSize picture, int bytesOfPixel);  // in a moment, and in this computer's memory

enum class PhotographFault { Damaged, TooLarge, ForeignTiff };
std::variant<QImage, PhotographFault> readPhotograph(QImageReader& reader, int longestSide);
