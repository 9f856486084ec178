#include "services/audio/audio_source.h"

#include <AL/al.h>

#include <algorithm>

AudioBuffer::AudioBuffer(const Sound& sound) : length_(sound.length()) {
  alGenBuffers(1, &name_);
  alBufferData(name_, sound.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, sound.samples.data(),
               ALsizei(sound.samples.size() * sizeof(std::int16_t)), sound.frequency);
}

AudioBuffer::~AudioBuffer() { alDeleteBuffers(1, &name_); }

PreparedSound prepareSound(const std::optional<Sound>& sound) {
  return sound && sound->length() > 0 ? std::make_shared<AudioBuffer>(*sound) : nullptr;
}

AudioSource::AudioSource(Repeat repeat) {
  alGenSources(1, &name_);
  alSourcei(name_, AL_LOOPING, repeat == Looping);
}

AudioSource::~AudioSource() { alDeleteSources(1, &name_); }

void AudioSource::play(PreparedSound sound, float position) {
  alSourceStop(name_);
  alSourcei(name_, AL_BUFFER, sound ? ALint(sound->name()) : 0);
  sound_ = std::move(sound);
  if (!sound_) return;
  const int length = sound_->length();
  alSourcei(name_, AL_SAMPLE_OFFSET, std::clamp(int(float(length) * position), 0, length - 1));
  alSourcePlay(name_);
}

void AudioSource::setGain(float gain) { alSourcef(name_, AL_GAIN, std::clamp(gain, 0.f, 1.f)); }

float AudioSource::position() const {
  if (!sound_) return 0;
  ALint offset = 0;
  alGetSourcei(name_, AL_SAMPLE_OFFSET, &offset);
  return float(offset) / float(sound_->length());
}
