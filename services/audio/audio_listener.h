#pragma once
// The loudspeaker: one device, voices for the interface's short sounds, and one that loops while a tool is in hand.
// Lives on one worker at a time. Opening a device may take long, so that waits for the first sound; without a device
// every operation does nothing.

#include <AL/alc.h>

#include <QHash>
#include <QStringList>
#include <array>
#include <functional>

#include "services/audio/audio_source.h"

struct AudioOutput {
  std::function<ALCdevice*()> open;
  std::vector<int> attributes;  // of the context, ending with 0
};
AudioOutput systemAudioOutput();

class AudioListener {
 public:
  explicit AudioListener(AudioOutput output) : output_(std::move(output)) {}
  AudioListener(const AudioListener&) = delete;
  ~AudioListener() { closeAudioDevice(); }

  void play(const QString& path, float gain);

  // The loop never stops between strokes: silence is gain 0. Without a second file the first is also played backward.
  void setLoops(const QStringList& paths);
  void setLoopGain(float gain);
  void reverseLoop();

 private:
  struct Voices {
    Voices() {}  // std::optional asks for it before the outer class is complete
    std::array<AudioSource, 8> shortSounds;
    std::size_t next = 0;
    QHash<QString, PreparedSound> prepared;
    // The last one that was begun is heard; those before it fade out. A voice that is stopped or moved clicks.
    std::array<AudioSource, 3> loops{AudioSource{AudioSource::Looping}, AudioSource{AudioSource::Looping},
                                     AudioSource{AudioSource::Looping}};
    std::size_t loop = 0;
    float loopGain = 0;
    void beginLoop(float position);  // of the forward sound
    PreparedSound forward, backward;
    bool reallyBackward = false;
  };
  bool openAudioDevice();
  void closeAudioDevice();

  AudioOutput output_;
  bool tried_ = false;
  ALCdevice* device_ = nullptr;
  ALCcontext* context_ = nullptr;
  std::optional<Voices> voices_;  // while the device is open
};
