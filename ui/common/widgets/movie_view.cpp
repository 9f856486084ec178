#include "ui/common/widgets/movie_view.h"

#include <QCoreApplication>
#include <QFile>
#include <QMediaPlayer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

#include "services/loop.h"

bool isMovieFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) && file.read(8).mid(4) == "ftyp";
}

MovieView::MovieView(QRectF frame) : View(frame) {
  setBackgroundColor(Qt::white);
  setKeepsDrawing(false);
}

MovieView::~MovieView() {
  if (!player_) return;
  player_->disconnect();
  sink_->disconnect();
}

void MovieView::later(Signal<>& signal) {
  loop().after(0, this, nullptr, [&signal] { signal(); });
}

void MovieView::load(const QString& path) {
  if (!isMovieFile(path)) return later(didFail);
  qputenv("QT_MEDIA_BACKEND", "ffmpeg");  // the other one needs plug-ins that may be missing, and crashes without them
  // Otherwise a picture is converted by the graphics processor, which takes the canvas's context away.
  QCoreApplication::setAttribute(Qt::AA_ForceRasterWidgets);
  sink_ = std::make_unique<QVideoSink>();
  player_ = std::make_unique<QMediaPlayer>();
  player_->setVideoSink(sink_.get());
  QObject::connect(sink_.get(), &QVideoSink::videoFrameChanged, sink_.get(), [this](const QVideoFrame& frame) {
    const QImage picture = frame.toImage();
    if (picture.isNull()) return;  // after the last one
    if (std::exchange(picture_, picture).isNull()) later(readyForDisplay);
    setNeedsDisplay();
  });
  QObject::connect(player_.get(), &QMediaPlayer::mediaStatusChanged, sink_.get(),
                   [this](QMediaPlayer::MediaStatus now) {
                     if (now == QMediaPlayer::EndOfMedia) later(picture_.isNull() ? didFail : didPlayToEnd);
                     if (now == QMediaPlayer::InvalidMedia) later(didFail);
                   });
  QObject::connect(player_.get(), &QMediaPlayer::errorOccurred, sink_.get(), [this] { later(didFail); });
  player_->setSource(QUrl::fromLocalFile(path));
  player_->pause();
}

void MovieView::play() {
  if (player_) player_->play();
}

void MovieView::drawRect(QPainter& painter) {
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  if (!picture_.isNull()) painter.drawImage(fitted(picture_.size(), bounds(), Fill::AspectFit), picture_);
}
