#pragma once
// What a stroke sounds like: the tool's loop, louder with speed, turned round where the stroke turns back, and silent
// while the pen rests.

#include <QPointF>
#include <QStringList>
#include <optional>

#include "services/base.h"

class StrokeSound : public Object {
 public:
  // File names, forward and perhaps backward. One of the same name in the user's Pictures/QuilloraMac comes first.
  void setSoundFiles(const QStringList& names);
  void setSoundVolume(double volume);  // 0 to 1, before the preferences
  void setSoundBackward();

  void follow(QPointF drawablePixels, qint64 milliseconds);  // each move of a stroke
  void stop();

 private:
  struct Place {
    QPointF point;
    qint64 time;
  };
  QStringList names_;
  std::optional<Place> last_;
  QPointF direction_;
};
