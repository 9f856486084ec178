#pragma once
// Shows a movie, without controls. It is loaded up to its first picture, and plays when it is told.

#include <memory>

#include "kit/view.h"

class QMediaPlayer;
class QVideoSink;

// Players follow a playlist whatever its name is, so a download is looked at first.
bool isMovieFile(const QString& path);

class MovieView : public View {
 public:
  explicit MovieView(QRectF frame);
  ~MovieView() override;

  Signal<> readyForDisplay, didPlayToEnd, didFail;  // each in a turn of its own
  void load(const QString& path);
  void play();

 private:
  void drawRect(QPainter& painter) override;
  void later(Signal<>& signal);

  QImage picture_;
  std::unique_ptr<QVideoSink> sink_;
  std::unique_ptr<QMediaPlayer> player_;
};
