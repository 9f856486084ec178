#pragma once
// The engine's way to its host: files, the log, callbacks.

#include <span>

#include "engine/engine.h"

namespace engine {

// Calls `name` of the receiver when it has such a method, and logs when it hasn't. No receiver is no error.
// The signature says how many values there are and of what kind: "(I[B)V".
bool Notify(const HostHandler& receiver, std::string_view name, std::string_view signature, HostValues values = {});
bool Responds(const HostHandler& receiver, std::string_view name, std::string_view signature);
Bytes BytesOf(std::span<const float> numbers);
Bytes BytesOf(const std::string& text);  // with its terminating zero

void Log(std::string_view module, const char* format, ...) __attribute__((format(printf, 2, 3)));
// The same for what goes well: silent unless the environment has ENGINE_TRACE.
void Trace(std::string_view module, const char* format, ...) __attribute__((format(printf, 2, 3)));

// The whole file; null when there is none. Looked for at an absolute path, in the base folder (or the documents), in
// the assets. "assets/papers/x.png" and "papers/x.png" are the same file.
Bytes Asset_Open(const std::string& name);
std::string Asset_Find(const std::string& name);  // its path; empty when there is none

const EngineHost& Host();
void MakeContextCurrent();

}  // namespace engine
