#include "engine/host.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {
constexpr std::uintmax_t kLargestAsset = 256u << 20;  // bytes

EngineHost host;
std::string baseFolder, subFolder;
}  // namespace

void Engine_SetHost(EngineHost given) { host = std::move(given); }
void Asset_SetBaseFolder(const std::string& folder) { baseFolder = folder; }
void Asset_SetSubFolder(const std::string& folder) { subFolder = folder; }

namespace engine {

const EngineHost& Host() { return host; }

void MakeContextCurrent() {
  if (host.makeCurrent) host.makeCurrent();
}

static void Write(std::string_view module, const char* format, va_list arguments) {
  char text[1024];
  std::vsnprintf(text, sizeof text, format, arguments);
  if (host.log)
    host.log(module, text);
  else
    std::fputs(text, stderr);
}

void Log(std::string_view module, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Write(module, format, arguments);
  va_end(arguments);
}

void Trace(std::string_view module, const char* format, ...) {
  static const bool wanted = std::getenv("ENGINE_TRACE") != nullptr;
  if (!wanted) return;
  va_list arguments;
  va_start(arguments, format);
  Write(module, format, arguments);
  va_end(arguments);
}

static std::string Selector(std::string_view name, std::string_view signature) {
  return std::string(name) + (signature.starts_with("()") ? "" : ":");
}

bool Responds(const HostHandler& receiver, std::string_view name, std::string_view signature) {
  return receiver && receiver->Responds(Selector(name, signature));
}

bool Notify(const HostHandler& receiver, std::string_view name, std::string_view signature, HostValues values) {
  if (!receiver) return false;
  if (!Responds(receiver, name, signature)) {
    Log("DRAWING_RENDERER", "No method \"%.*s\" found...\n", int(name.size()), name.data());
    return false;
  }
  receiver->Perform(Selector(name, signature), values);
  return true;
}

Bytes BytesOf(std::span<const float> numbers) { return makeBytes(numbers.data(), numbers.size_bytes()); }
Bytes BytesOf(const std::string& text) { return makeBytes(text.c_str(), text.size() + 1); }

static bool IsFile(const fs::path& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

std::string Asset_Find(const std::string& name) {
  const fs::path path(name);
  if (name.empty()) return {};
  if (path.is_absolute()) return IsFile(path) ? name : std::string();
  // Names come from downloaded presets and from drawings, too: they may not lead out of the folders.
  for (const auto& part : path)
    if (part == "..") return {};
  const fs::path folder = baseFolder.empty() ? fs::path(host.documents) : fs::path(baseFolder) / subFolder;
  if (!folder.empty() && IsFile(folder / path)) return (folder / path).string();
  const fs::path assets(host.assets);
  if (IsFile(assets / path)) return (assets / path).string();
  if (*path.begin() == "assets" && IsFile(assets / path.lexically_relative("assets")))
    return (assets / path.lexically_relative("assets")).string();
  return {};
}

Bytes Asset_Open(const std::string& name) {
  const std::string path = Asset_Find(name);
  if (path.empty()) return nullptr;
  std::error_code error;
  const auto size = fs::file_size(path, error);
  if (error || size > kLargestAsset) return nullptr;
  std::vector<std::uint8_t> data(size);
  std::ifstream file(path, std::ios::binary);
  if (!file.read(reinterpret_cast<char*>(data.data()), std::streamsize(size))) return nullptr;
  return makeBytes(std::move(data));
}

}  // namespace engine
