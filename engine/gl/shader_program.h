#pragma once
// Programs by name. They are built when first drawn with and kept for good: the driver needs up to a tenth of a second
// for each. And the window, which has a context of its own, draws with some of them. Deleted in another context they
// leave Mesa without a vertex shader there, and the program ends.
//
// Files lie in assets/shaders/. Another folder needs only the files that differ: "shaders~coloring/" has its own
// region.glsl and takes the rest from "shaders/". `#include "name"` puts that file's text before the including one.

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/gl/gl.h"

namespace engine {

struct ProgramBuild {  // of one folder
  gl::Program program;
  GLint projection = -1, modelView = -1;
  std::array<GLint, 7> colors;
  GLint compositingMode = -1, alphaMode = -1, grainModes = -1, grainFormats = -1, alphaLocked = -1, wet = -1;
  Matrix sentProjection, sentModelView;
  bool sentMatrices = false;
};

class ShaderProgram {
 public:
  // Null when there is no such program. A variant has its own text before the fragment shader; the cache name is the
  // program's name, a colon and a key of the caller's.
  static const ShaderProgram* Get(std::string_view name);
  static const ShaderProgram* GetVariant(const std::string& cacheName, const std::string& fragmentPrefix);
  static void SetFolder(const std::string& folder);  // empty: "shaders/"
  static std::vector<std::string_view> Names();      // of all programs there are

  // The text sent to the compiler: includes first. For tests and tools, too.
  static std::string Source(std::string_view program, GLenum shaderType, const std::string& prefix = {});

  const std::string& name() const { return name_; }
  int attribute(std::string_view name) const;  // its location, -1 when the program hasn't got it

 private:
  friend class DrawState;
  ShaderProgram(std::string name, std::string_view program, std::string prefix);
  ProgramBuild& Current() const;
  ProgramBuild Make() const;

  std::string name_, prefix_;
  std::string_view program_;                   // its row in the table
  int texCoord_[5], color_[2], position_ = 0;  // attribute locations
  mutable std::map<std::string, ProgramBuild> builds_;
};

}  // namespace engine
