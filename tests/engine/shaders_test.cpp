// All shader files are valid for every device, in both folders and in the variants that layers ask for.

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "engine/engine.h"
#include "engine/gl/shader_program.h"
#include "tests/support/offscreen.h"

namespace {

namespace fs = std::filesystem;
using engine::ShaderProgram;

class Shaders : public testing::Test {
 protected:
  void SetUp() override {
    Engine_SetHost({.assets = Offscreen::Assets(), .log = [this](auto, auto message) { log += message; }});
    fs::create_directories(folder);
  }
  void TearDown() override {
    ShaderProgram::SetFolder("");
    fs::remove_all(folder);
  }
  std::string log;
  const fs::path folder = fs::temp_directory_path() / ("shaders" + std::to_string(getpid()));
};

TEST_F(Shaders, AreValidForEveryDevice) {
  const std::string variants[] = {
      "#define layerBlendMode 0\n",
      "#define layerBlendMode 12\n#define auxiliaryLayerBlendMode 25\n#define auxiliaryAlphaLayerBlendMode 0\n"
      "#define STROKE_MODE 7\n#define WET 1\n#define HAS_LEVEL 1\n#define GRAIN0 0\n#define GRAIN1 1\n#define GRAIN2 "
      "3\n",
      "#define layerBlendMode 20\n#define STROKE_MODE 10\n#define BANDS 2\n#define NOISE\n",
      "#define layerBlendMode 24\n#define HAS_LEVEL 1\n#define STROKE_MODE 6\n"};
  std::string files;
  int count = 0;
  const auto write = [&](const std::string& source, const char* kind) {
    const fs::path file = folder / (std::to_string(count++) + kind);
    std::ofstream(file) << source;
    files += " " + file.string();
  };
  for (const char* place : {"", "shaders~coloring/"}) {
    ShaderProgram::SetFolder(place);
    for (const auto name : ShaderProgram::Names()) {
      write(ShaderProgram::Source(name, GL_VERTEX_SHADER), ".vert");
      const bool hasVariants = (name.starts_with("layers") && name != "layersEraserShader") || name == "edgesShader" ||
                               name == "darkenShader";
      for (const std::string& variant : variants) {
        write(ShaderProgram::Source(name, GL_FRAGMENT_SHADER, hasVariants ? variant : ""), ".frag");
        if (!hasVariants) break;
      }
    }
  }
  FILE* validator = popen(("glslangValidator" + files + " 2>&1").c_str(), "r");
  ASSERT_TRUE(validator);
  std::string output;
  for (char text[4096]; std::fgets(text, sizeof text, validator);)
    if (std::string_view(text).find("ERROR") == 0) output += text;
  EXPECT_EQ(pclose(validator), 0) << output;
  EXPECT_EQ(log, "");
}

TEST_F(Shaders, IncludesComeFirstAndEndEvenWhenTheyIncludeThemselves) {
  fs::create_directories(folder / "shaders");
  const auto file = [&](const char* name, const char* text) { std::ofstream(folder / "shaders" / name) << text; };
  file("color.fsh", "#include \"a.glsl\"\n#include \"missing.glsl\"\nlast\n#include \"cut off");
  file("a.glsl", "#include \"b.glsl\"\nsecond\n");
  file("b.glsl", "#include \"a.glsl\"\nfirst\n");
  Engine_SetHost({.assets = folder.string(), .log = [this](auto, auto message) { log += message; }});
  const std::string source = ShaderProgram::Source("colorShader", GL_FRAGMENT_SHADER, "prefix\n");
  const auto at = [&](const char* word) { return source.find(word); };
  EXPECT_EQ(at("prefix"), 0u);
  EXPECT_LT(at("first"), at("second"));
  EXPECT_LT(at("second"), at("last"));
  EXPECT_EQ(source.find("\n#include"), std::string::npos);
  EXPECT_EQ(log, "Can't load shader file missing.glsl!\nError while parsing include filename!\n");
}

}  // namespace
