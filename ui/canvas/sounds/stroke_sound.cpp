#include "ui/canvas/sounds/stroke_sound.h"

#include <QFileInfo>
#include <cmath>

#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/info_settings.h"

namespace {

constexpr double kSilentSpeed = 500, kLoudestSpeed = 3000;  // drawable pixels a second
constexpr qint64 kShortestMeasure = 8;  // milliseconds; over less, the steps of a fast mouse would crackle
constexpr double kRest = 0.06;          // seconds without a move

// Names come from presets, which may have been downloaded.
QString pathOfSound(const QString& name) {
  if (name.contains('/')) return {};
  const QFileInfo own(desktop().picturesFolder() + "/QuilloraMac/" + name);
  return own.isFile() ? own.filePath() : app().bundle.path(name, {}, "sounds");
}

}  // namespace

void StrokeSound::setSoundFiles(const QStringList& names) {
  if (std::exchange(names_, names) == names) return;
  QStringList paths;
  for (const QString& name : names) paths << pathOfSound(name);
  app().sounds->setLoops(paths);
}

void StrokeSound::setSoundVolume(double volume) {
  const auto& preferences = QuilloraInfoSettings::shared();
  app().sounds->setLoopVolume(preferences.playAudio ? volume * preferences.toolSoundVolume : 0);
}

void StrokeSound::setSoundBackward() { app().sounds->reverseLoop(); }

void StrokeSound::follow(QPointF point, qint64 time) {
  if (!last_) last_ = {point, time};
  if (time - last_->time < kShortestMeasure) return;
  const QPointF way = point - last_->point;
  const double speed = std::hypot(way.x(), way.y()) * 1000 / double(time - last_->time);
  last_ = {point, time};

  if (QPointF::dotProduct(way, direction_) < 0) setSoundBackward();
  if (!way.isNull()) direction_ = way;
  setSoundVolume(std::clamp((speed - kSilentSpeed) / (kLoudestSpeed - kSilentSpeed), 0.0, 1.0));
  loop().after(kRest, this, "rest", [this] { setSoundVolume(0); });  // a pen that stands sends no moves
}

void StrokeSound::stop() {
  last_.reset();
  direction_ = {};
  setSoundVolume(0);
}
