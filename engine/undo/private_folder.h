#pragma once
// A folder for the temporary files of this process alone, gone when the process is gone.

#include <filesystem>
#include <string>

namespace engine {

class PrivateFolder {
 public:
  // Makes the folder, readable by this user only, and removes those that ended processes left behind.
  // Without a parent it lies in the system's temporary directory.
  explicit PrivateFolder(const std::string& name, std::filesystem::path parent = {});
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  // Empty when no folder could be made.
  const std::filesystem::path& path() const { return path_; }

 private:
  std::filesystem::path path_;
  int lock_ = -1;  // held for life: a folder that nobody has locked belongs to nobody
};

}  // namespace engine
