#pragma once
// OpenAL's buffers and sources, owned. They live while a context is current: see audio_listener.h.

#include <memory>

#include "services/audio/sound.h"

class AudioBuffer {
 public:
  explicit AudioBuffer(const Sound& sound);
  AudioBuffer(const AudioBuffer&) = delete;
  ~AudioBuffer();
  unsigned name() const { return name_; }
  int length() const { return length_; }  // frames

 private:
  unsigned name_ = 0;
  int length_;
};

using PreparedSound = std::shared_ptr<const AudioBuffer>;
PreparedSound prepareSound(const std::optional<Sound>& sound);  // none for none

// One voice. It keeps what it plays: a buffer can't be deleted while it is attached.
class AudioSource {
 public:
  enum Repeat { Once, Looping };
  explicit AudioSource(Repeat repeat = Once);
  AudioSource(const AudioSource&) = delete;
  ~AudioSource();

  void play(PreparedSound sound, float position = 0);  // in place of the last one; none: silence
  void setGain(float gain);
  float position() const;  // 0 to 1 of its sound

 private:
  unsigned name_ = 0;
  PreparedSound sound_;
};
