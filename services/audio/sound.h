#pragma once
// A decoded recording.

#include <QString>
#include <cstdint>
#include <optional>
#include <vector>

struct Sound {
  int channels = 1, frequency = 0;
  std::vector<std::int16_t> samples;                             // interleaved
  int length() const { return int(samples.size()) / channels; }  // frames
};

std::optional<Sound> loadSound(const QString& path);  // none when it can't be read, or is empty
Sound reversedSound(Sound sound);                     // the channels of a stereo sound trade places
