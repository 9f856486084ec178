// Draws what a script says, without a window.
// libraries: engine
#include <cstdio>
#include <iostream>

#include "tools/src/player.h"

int main(int argc, char** argv) {
  bool verbose = false;
  std::string file;
  for (int i = 1; i < argc; ++i) {
    if (const std::string word = argv[i]; word == "-v")
      verbose = true;
    else
      file = word;
  }
  Player player([&](std::string_view message) {
    if (verbose) std::cerr << message;
  });
  if (file.empty() || file == "--help") {
    std::puts(
        "tools/engine_play [-v] SCRIPT   plays a script, \"-\" reads it from the input; -v shows the engine's log\n");
    for (const auto& command : player.commands()) std::printf("  %-13s %s\n", command.name, command.arguments);
    return file.empty();
  }
  try {
    std::ifstream script(file);
    if (file != "-" && !script) throw std::runtime_error("it can't be read");
    player.Play(file == "-" ? std::cin : script);
  } catch (const std::exception& error) {
    std::cerr << file << ": " << error.what() << "\n";
    return 1;
  }
}
