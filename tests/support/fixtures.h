#pragma once

#include <filesystem>
#include <string>

// A file of the repository, such as "tests/engine/presets". It is found through the link to the assets in the build
// folder: __FILE__ may name another clone, whose object came from the compiler's cache.
inline std::string sourcePath(const std::string& name) {
  namespace fs = std::filesystem;
  return fs::canonical(fs::read_symlink("/proc/self/exe").parent_path() / "../assets").parent_path() / name;
}
