#include "services/audio/sound.h"

#include <sndfile.h>

#include <QFile>
#include <algorithm>
#include <memory>

std::optional<Sound> loadSound(const QString& path) {
  constexpr sf_count_t kLongest = 1 << 24;  // frames
  if (path.isEmpty()) return {};
  SF_INFO info{};
  const std::unique_ptr<SNDFILE, int (*)(SNDFILE*)> file(sf_open(QFile::encodeName(path).constData(), SFM_READ, &info),
                                                         sf_close);
  Sound sound{.channels = info.channels, .frequency = info.samplerate};
  if (file && info.channels >= 1 && info.channels <= 2 && info.frames > 0 && info.frames <= kLongest) {
    sound.samples.resize(std::size_t(info.frames * info.channels));
    sound.samples.resize(std::size_t(sf_readf_short(file.get(), sound.samples.data(), info.frames) * info.channels));
  }
  if (!sound.samples.empty()) return sound;
  qWarning("Error while reading this file: %s", qPrintable(path));
  return {};
}

Sound reversedSound(Sound sound) {
  std::ranges::reverse(sound.samples);
  return sound;
}
