#include "engine/brush/stamp_batch.h"

namespace engine {

const std::uint8_t* StampBatch::Indices() {
  static const auto indices = [] {
    std::array<std::uint8_t, 6 * kCapacity> all;
    constexpr int corners[] = {0, 1, 3, 0, 3, 2};
    for (int i = 0; i < 6 * kCapacity; ++i) all[i] = static_cast<std::uint8_t>(i / 6 * 4 + corners[i % 6]);
    return all;
  }();
  return indices.data();
}

}  // namespace engine
