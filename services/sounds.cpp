#include "services/sounds.h"

#include "services/app.h"
#include "services/audio/audio_listener.h"

namespace {

// Devices and files are slow at times, and a stroke must never wait for them: all is done on a worker, in order.
class AudibleSounds : public Sounds {
 public:
  AudibleSounds(App& app, const AudioOutput& output)
      : bundle_(app.bundle), queue_(make<Queue>(1, app.loop)), listener_(std::make_shared<AudioListener>(output)) {}

  void play(const QString& name, const QString& type, double volume) override {
    const QString path = bundle_.path(name, type);
    if (!path.isEmpty() && volume > 0) queue_->add([to = listener_, path, volume] { to->play(path, float(volume)); });
  }
  void setLoops(const QStringList& paths) override {
    queue_->add([to = listener_, paths] { to->setLoops(paths); });
  }
  void setLoopVolume(double volume) override {
    if (std::exchange(loopVolume_, volume) == volume) return;
    queue_->add([to = listener_, volume] { to->setLoopGain(float(volume)); });
  }
  void reverseLoop() override {
    queue_->add([to = listener_] { to->reverseLoop(); });
  }

 private:
  Bundle& bundle_;
  Ref<Queue> queue_;
  std::shared_ptr<AudioListener> listener_;
  double loopVolume_ = 0;
};

}  // namespace

std::unique_ptr<Sounds> audibleSounds(App& app) { return audibleSounds(app, systemAudioOutput()); }

std::unique_ptr<Sounds> audibleSounds(App& app, const AudioOutput& output) {
  return std::make_unique<AudibleSounds>(app, output);
}
