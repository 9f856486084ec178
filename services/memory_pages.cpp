#include "services/memory_pages.h"

#include <malloc.h>

namespace {
constexpr int kOwnPagesFrom = 4 << 20, kKeptWhenFree = 32 << 20;  // bytes
}

void arrangeMemoryPages() {
  // Memory for whole layers goes back to the system when it is freed. Otherwise an evening in which many drawings are
  // opened fills the heap with holes, which end at three times of what is in use.
  mallopt(M_MMAP_THRESHOLD, kOwnPagesFrom);
  // Smaller pictures come and go with every frame of a fading panel or a sample stroke: they find their pages again.
  mallopt(M_TRIM_THRESHOLD, kKeptWhenFree);
  // One heap for all threads. With one each, every worker that ever held a picture would keep that much for good.
  mallopt(M_ARENA_MAX, 1);
}

void returnFreeMemory() { malloc_trim(0); }
