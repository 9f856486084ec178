#include "engine/undo/private_folder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <system_error>

namespace engine {

namespace fs = std::filesystem;

namespace {

// The folder's own descriptor when it is ours and nobody else holds it, else -1.
int LockFolder(const fs::path& folder) {
  const int fd = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (fd < 0) return -1;
  struct stat info;
  if (fstat(fd, &info) == 0 && info.st_uid == geteuid() && flock(fd, LOCK_EX | LOCK_NB) == 0) return fd;
  close(fd);
  return -1;
}

void RemoveLeftovers(const fs::path& parent, const std::string& prefix) {
  std::error_code error;
  for (fs::directory_iterator entry(parent, fs::directory_options::skip_permission_denied, error), end;
       !error && entry != end; entry.increment(error)) {
    if (!entry->path().filename().string().starts_with(prefix)) continue;
    const int lock = LockFolder(entry->path());
    if (lock < 0) continue;
    std::error_code ignored;
    fs::remove_all(entry->path(), ignored);
    close(lock);
  }
}

}  // namespace

PrivateFolder::PrivateFolder(const std::string& name, fs::path parent) {
  std::error_code error;
  if (parent.empty()) parent = fs::temp_directory_path(error);
  if (error) return;
  const std::string prefix = name + ".";
  RemoveLeftovers(parent, prefix);
  // Another process may take a new folder for a leftover before it is locked: then a second one is made.
  for (int attempt = 0; attempt < 8; ++attempt) {
    std::string pattern = (parent / (prefix + "XXXXXX")).string();
    if (!mkdtemp(pattern.data())) return;
    lock_ = LockFolder(pattern);
    if (lock_ >= 0 && fs::is_directory(pattern, error)) {
      path_ = pattern;
      return;
    }
    if (lock_ >= 0) close(lock_);
    lock_ = -1;
    rmdir(pattern.c_str());
  }
}

PrivateFolder::~PrivateFolder() {
  std::error_code ignored;
  if (!path_.empty()) fs::remove_all(path_, ignored);
  if (lock_ >= 0) close(lock_);
}

}  // namespace engine
