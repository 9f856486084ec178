#include "engine/gl/fresh_memory.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <new>
#include <vector>

#include "engine/gl/gl.h"

namespace engine::gl {
namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr std::size_t kPage = 4096, kPart = 2 << 20;
constexpr std::size_t kSample = 8 << 20;  // where these come quickly, so do the others…
constexpr auto kQuickly = 1500us;         // …each part
constexpr auto kShare = 20ms;
constexpr int kHelpers = 3;

class Pages {
 public:
  explicit Pages(std::size_t bytes) : bytes_(bytes), memory_(new (std::nothrow) volatile char[bytes]) {}

  bool TouchPart() {  // whether there are more
    const std::size_t part = next_.fetch_add(kPart), end = std::min(part + kPart, bytes_);
    for (std::size_t page = part; page < end && memory_; page += kPage) memory_[page] = 0;
    return end < bytes_;
  }

  bool TouchUntil(Clock::time_point end) {  // whether that was time enough
    const auto touch = [this, end] {
      while (TouchPart() && Clock::now() < end) continue;
    };
    std::vector<std::future<void>> helpers;  // where the system has no thread left, this one does all
    for (int i = 0; i < kHelpers; ++i) helpers.push_back(std::async(std::launch::async | std::launch::deferred, touch));
    touch();
    return next_ >= bytes_;
  }

 private:
  const std::size_t bytes_;
  const std::unique_ptr<volatile char[]> memory_;
  std::atomic<std::size_t> next_ = 0;
};

}  // namespace

bool MemoryTakesLong(std::size_t bytes) { return bytes >= 16 << 20 && IsSoftware(); }

void MakeMemoryReady(std::size_t bytes) {
  if (!MemoryTakesLong(bytes)) return;
  Pages pages(bytes);
  for (std::size_t touched = 0; touched < kSample; touched += kPart) {
    const auto begin = Clock::now();
    pages.TouchPart();
    if (Clock::now() - begin > kQuickly) {
      pages.TouchUntil(Clock::time_point::max());
      return;
    }
  }
}

bool MakeNextMemoryReady(std::size_t bytes) { return Pages(bytes).TouchUntil(Clock::now() + kShare); }

}  // namespace engine::gl
