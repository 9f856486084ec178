#include "screens/drawing/placing/camera.h"

#include <QCamera>
#include <QCoreApplication>
#include <QDir>
#include <QMediaCaptureSession>
#include <QVideoFrame>
#include <QVideoSink>

#include "services/loop.h"

struct SystemCamera::Session : Object {
  QCamera camera;
  QVideoSink sink;
  QMediaCaptureSession capture;
};

// Without the media framework, which takes a while to load.
bool SystemCamera::isAvailable() const { return !QDir("/dev").entryList({"video*"}, QDir::System).isEmpty(); }

void SystemCamera::start(std::function<void(const QImage&)> sees, std::function<void()> failed) {
  qputenv("QT_MEDIA_BACKEND", "ffmpeg");                      // as for movies
  QCoreApplication::setAttribute(Qt::AA_ForceRasterWidgets);  // or a picture takes the canvas's context away
  session_ = make<Session>();
  QObject::connect(&session_->sink, &QVideoSink::videoFrameChanged, &session_->sink,
                   [sees = std::move(sees)](const QVideoFrame& frame) {
                     if (const QImage picture = frame.toImage(); !picture.isNull()) sees(picture);
                   });
  // It may fail while it is being started, and whoever hears of it stops it.
  const auto tell = [owner = Weak<Session>(session_), failed = std::move(failed)] {
    loop().post([owner, failed] {
      if (owner) failed();
    });
  };
  QObject::connect(&session_->camera, &QCamera::errorOccurred, &session_->sink, tell);
  session_->capture.setCamera(&session_->camera);
  session_->capture.setVideoSink(&session_->sink);
  session_->camera.start();
  if (!session_->camera.isActive()) tell();
}

void SystemCamera::stop() {
  if (const auto session = std::exchange(session_, nullptr)) {
    session->sink.disconnect();
    session->camera.stop();
  }
}
