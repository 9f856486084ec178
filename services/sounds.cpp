#include "services/sounds.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <sndfile.h>

#include <QFile>
#include <QHash>
#include <algorithm>
#include <vector>

#include "services/app.h"

namespace {

constexpr int voices = 8;                 // sounds at the same moment
constexpr sf_count_t kLongest = 1 << 24;  // samples

// Lives on one worker at a time. Opening a device may take long, so it waits for the first sound.
class Loudspeaker {
 public:
  ~Loudspeaker() {
    if (!context_) return;
    alDeleteSources(voices, sources_);
    for (ALuint buffer : buffers_) alDeleteBuffers(1, &buffer);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context_);
    alcCloseDevice(device_);
  }

  void play(const QString& path, double volume) {
    if (!open()) return;
    ALuint buffer = bufferOf(path);
    if (!buffer) return;
    ALuint source = sources_[next_++ % voices];
    alSourceStop(source);
    alSourcei(source, AL_BUFFER, ALint(buffer));
    alSourcef(source, AL_GAIN, float(std::clamp(volume, 0.0, 1.0)));
    alSourcePlay(source);
  }

 private:
  bool open() {
    if (!std::exchange(tried_, true) && (device_ = alcOpenDevice(nullptr))) {
      context_ = alcCreateContext(device_, nullptr);
      alcMakeContextCurrent(context_);
      alGenSources(voices, sources_);
    }
    return context_;
  }

  ALuint bufferOf(const QString& path) {
    if (auto known = buffers_.find(path); known != buffers_.end()) return *known;
    SF_INFO info{};
    SNDFILE* file = sf_open(QFile::encodeName(path).constData(), SFM_READ, &info);
    ALuint buffer = 0;
    if (file && info.channels >= 1 && info.channels <= 2 && info.frames > 0 && info.frames <= kLongest) {
      std::vector<short> samples(size_t(info.frames * info.channels));
      sf_count_t frames = sf_readf_short(file, samples.data(), info.frames);
      alGenBuffers(1, &buffer);
      alBufferData(buffer, info.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
                   ALsizei(frames * info.channels * sf_count_t(sizeof(short))), info.samplerate);
    }
    if (file) sf_close(file);
    return buffers_[path] = buffer;
  }

  ALCdevice* device_ = nullptr;
  ALCcontext* context_ = nullptr;
  ALuint sources_[voices] = {};
  QHash<QString, ALuint> buffers_;
  int next_ = 0;
  bool tried_ = false;
};

class AudibleSounds : public Sounds {
 public:
  explicit AudibleSounds(App& app) : bundle_(app.bundle), queue_(make<Queue>(1, app.loop)) {}
  void play(const QString& name, const QString& type, double volume) override {
    QString path = bundle_.path(name, type);
    if (path.isEmpty() || volume <= 0) return;
    queue_->add([speaker = speaker_, path, volume] { speaker->play(path, volume); });
  }

 private:
  Bundle& bundle_;
  Ref<Queue> queue_;
  std::shared_ptr<Loudspeaker> speaker_ = std::make_shared<Loudspeaker>();
};

}  // namespace

std::unique_ptr<Sounds> audibleSounds(App& app) { return std::make_unique<AudibleSounds>(app); }
