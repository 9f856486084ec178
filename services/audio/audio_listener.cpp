#include "services/audio/audio_listener.h"

#include <QFileInfo>
#include <utility>

AudioOutput systemAudioOutput() {
  // A machine without sound is no fault, but OpenAL and ALSA would fill the terminal with complaints.
  if (!qEnvironmentVariableIsSet("ALSOFT_LOGLEVEL")) qputenv("ALSOFT_LOGLEVEL", "0");
  if (!qEnvironmentVariableIsSet("ALSOFT_DRIVERS") && !QFileInfo::exists("/dev/snd"))
    qputenv("ALSOFT_DRIVERS", "pipewire,pulse");
  return {.open = [] { return alcOpenDevice(nullptr); }, .attributes = {0}};
}

bool AudioListener::openAudioDevice() {
  if (std::exchange(tried_, true)) return voices_.has_value();
  device_ = output_.open();
  context_ = device_ ? alcCreateContext(device_, output_.attributes.data()) : nullptr;
  if (!context_ || !alcMakeContextCurrent(context_)) return false;
  voices_.emplace();
  return true;
}

void AudioListener::closeAudioDevice() {
  voices_.reset();
  if (context_) {
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context_);
  }
  if (device_) alcCloseDevice(device_);
}

void AudioListener::play(const QString& path, float gain) {
  if (!openAudioDevice()) return;
  if (!voices_->prepared.contains(path)) voices_->prepared[path] = prepareSound(loadSound(path));
  AudioSource& voice = voices_->shortSounds[voices_->next++ % voices_->shortSounds.size()];
  voice.setGain(gain);
  voice.play(voices_->prepared[path]);
}

void AudioListener::setLoops(const QStringList& paths) {
  if (paths.isEmpty() ? !voices_ : !openAudioDevice()) return;
  const std::optional<Sound> first = loadSound(paths.value(0));
  voices_->reallyBackward = first && paths.size() == 1;
  voices_->forward = prepareSound(first);
  voices_->backward = prepareSound(voices_->reallyBackward ? reversedSound(*first) : loadSound(paths.value(1)));
  voices_->beginLoop(0);
}

void AudioListener::Voices::beginLoop(float position) {
  loops[loop].setGain(0);
  loop = (loop + 1) % loops.size();
  loops[loop].setGain(loopGain);
  loops[loop].play(forward, position);
}

void AudioListener::setLoopGain(float gain) {
  if (voices_) voices_->loops[voices_->loop].setGain(voices_->loopGain = gain);
}

void AudioListener::reverseLoop() {
  if (!voices_) return;
  const float position = voices_->loops[voices_->loop].position();
  std::swap(voices_->forward, voices_->backward);
  voices_->beginLoop(voices_->reallyBackward ? 1 - position : position);
}
