#pragma once
// Without a GPU a texture is ordinary memory. Pages that no program has used for a while can take the system long: a
// virtual machine 35 ms for 25 MB, and half as much with several threads. So these are touched first. Given back at
// once, they are what the driver gets next.

#include <cstddef>

namespace engine::gl {

bool MemoryTakesLong(std::size_t bytes);      // it may take longer than a frame
void MakeMemoryReady(std::size_t bytes);      // for a texture that is made now
bool MakeNextMemoryReady(std::size_t bytes);  // ahead of that, a frame's share at a time: whether all of it is ready

}  // namespace engine::gl
