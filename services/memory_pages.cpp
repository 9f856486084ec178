#include "services/memory_pages.h"

#include <malloc.h>
#include <sys/auxv.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

constexpr int kOwnPagesFrom = 4 << 20, kKeptWhenFree = 32 << 20;  // bytes
constexpr auto kTunables = "GLIBC_TUNABLES";

// Other systems give them to everybody, or to nobody.
bool hugePagesMustBeAskedFor() {
  std::string modes;
  std::getline(std::ifstream("/sys/kernel/mm/transparent_hugepage/enabled"), modes);
  return modes.find("[madvise]") != std::string::npos;
}

// The driver's memory comes from malloc, which has no call for this: it reads the wish from the environment when the
// program is loaded. Where that fails, everything works as well, only slower.
void restartWithHugePages(char** argv) {
  if (std::getenv(kTunables) || getauxval(AT_SECURE)) return;  // a privileged program loses the variable each time
  std::error_code error;
  const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
  if (!error && setenv(kTunables, "glibc.malloc.hugetlb=1", 0) == 0) execv(program.c_str(), argv);
}

}  // namespace

void arrangeMemoryPages(char** argv) {
  if (hugePagesMustBeAskedFor()) restartWithHugePages(argv);
  // Memory for whole layers goes back to the system when it is freed. Otherwise an evening in which many drawings are
  // opened fills the heap with holes, which end at three times of what is in use.
  mallopt(M_MMAP_THRESHOLD, kOwnPagesFrom);
  // Smaller pictures come and go with every frame of a fading panel or a sample stroke: they find their pages again.
  mallopt(M_TRIM_THRESHOLD, kKeptWhenFree);
}
