#include "engine/gl/shader_program.h"

#include <algorithm>
#include <memory>

#include "engine/host.h"

namespace engine {

namespace {

struct Row {
  std::string_view name, vertexFile, fragmentFile;
  std::vector<std::string_view> attributes;  // in the order of their locations
};

const std::vector<Row>& Table() {
  const std::vector<std::string_view> plain{"position", "texCoord"}, two{"position", "texCoord", "texCoord1"},
      five{"position", "texCoord", "texCoord1", "texCoord2", "texCoord3", "texCoord4"},
      colored{"position", "texCoord", "colorPointer"},
      textured{"position", "texCoord", "texCoord1", "colorPointer", "colorPointer1"};
  static const std::vector<Row> table{
      {"colorShader", "color.vsh", "color.fsh", {"position"}},
      {"basicShader", "basic.vsh", "basic.fsh", plain},
      {"viewShader", "basic.vsh", "view.fsh", plain},
      {"maskShader", "mask.vsh", "mask.fsh", two},
      {"marchingAntShader", "basic.vsh", "marching-ant.fsh", plain},
      {"basicPremultipliedAlphaOnlyShader", "basic.vsh", "basic-premultiplied-alpha-only.fsh", plain},
      {"texturedPremultipliedAlphaOnlyShader", "textured.vsh", "textured-premultiplied-alpha-only.fsh", textured},
      {"texturedAlphaOnlyShader", "textured.vsh", "textured-alpha-only.fsh", textured},
      {"coloredPremultipliedAlphaOnlyShader", "colored.vsh", "colored-premultiplied-alpha-only.fsh", colored},
      {"coloredAlphaOnlyShader", "colored.vsh", "colored-alpha-only.fsh", colored},
      {"textShader", "basic.vsh", "text.fsh", plain},
      {"basicGrainShader",
       "basic-grain.vsh",
       "basic-grain.fsh",
       {"position", "texCoord", "texCoord1", "texCoord2", "texCoord3"}},
      {"layersGrainAlphaShader", "layers-grain.vsh", "layers-grain-alpha.fsh", five},
      {"layersGrainShader", "layers-grain.vsh", "layers-grain.fsh", five},
      {"layersAlphaShader", "layers-grain.vsh", "layers-alpha.fsh", five},
      {"layersShader", "layers.vsh", "layers.fsh", two},
      {"layersEraserShader", "layers.vsh", "layers-eraser.fsh", two},
      {"dualPremultipliedAlphaOnlyShader", "basic.vsh", "dual-premultiplied-alpha-only.fsh", plain},
      {"dualPremultipliedAlphaShader", "dual.vsh", "dual-premultiplied-alpha.fsh", two},
      {"smudgeShader", "basic.vsh", "smudge.fsh", plain},
      {"verticalGaussianBlurShader", "gauss-v.vsh", "gauss-v.fsh", plain},
      {"horizontalGaussianBlurShader", "gauss-h.vsh", "gauss-h.fsh", plain},
      {"verticalGaussianBlurShaderHigh", "gauss-v~mid.vsh", "gauss-v~mid.fsh", plain},
      {"horizontalGaussianBlurShaderHigh", "gauss-h~mid.vsh", "gauss-h~mid.fsh", plain},
      {"edgesShader", "edges.vsh", "edges.fsh", plain},
      {"darkenShader",
       "basic-grain.vsh",
       "darken.fsh",
       {"position", "texCoord", "texCoord1", "texCoord2", "texCoord3"}},
      {"clipShader", "dual.vsh", "clip.fsh", two},
      {"mergedShader", "basic.vsh", "merged.fsh", plain},
      {"fillAnimationShader", "basic.vsh", "fillAnimation.fsh", plain},
      {"gradientNoiseShader", "dual.vsh", "gradientNoise.fsh", two},
      {"downscaleShader", "basic.vsh", "downscale4x4.fsh", plain},
  };
  return table;
}

const Row* FindRow(std::string_view name) {
  const auto found = std::ranges::find(Table(), name, &Row::name);
  return found == Table().end() ? nullptr : &*found;
}

constexpr std::string_view kDefaultFolder = "shaders/";
std::string folder{kDefaultFolder};
// Never destroyed, as the renderer.
auto& programs = *new std::map<std::string, std::unique_ptr<ShaderProgram>, std::less<>>;

Bytes OpenShaderFile(const std::string& name) {
  Bytes file = Asset_Open(folder + name);
  return file || folder == kDefaultFolder ? file : Asset_Open(std::string(kDefaultFolder) + name);
}

// Appends the file's text after that of its includes. `open` holds the files being read, so that none includes itself.
void AppendSource(const std::string& name, std::vector<std::string>& open, std::string& out) {
  const Bytes file = OpenShaderFile(name);
  if (!file) {
    Log("SHADER", "Can't load shader file %s!\n", name.c_str());
    return;
  }
  std::string text(file->begin(), file->end());
  open.push_back(name);
  constexpr std::string_view directive = "#include \"";
  for (std::size_t at = 0; (at = text.find(directive, at)) != std::string::npos;) {
    const std::size_t start = at + directive.size(), end = text.find('"', start);
    text[at] = text[at + 1] = '/';
    if (end == std::string::npos) {
      Log("SHADER", "Error while parsing include filename!\n");
    } else if (end - start >= 512) {
      Log("SHADER", "Include file name too long!\n");
    } else {
      const std::string included = text.substr(start, end - start);
      if (std::ranges::find(open, included) == open.end()) AppendSource(included, open, out);
    }
  }
  open.pop_back();
  out += text;
}

gl::Shader Compile(GLenum type, const std::string& source) {
  gl::Shader shader(glCreateShader(type));
  const char* text = source.c_str();
  glShaderSource(shader.get(), 1, &text, nullptr);
  glCompileShader(shader.get());
  GLint compiled = 0;
  glGetShaderiv(shader.get(), GL_COMPILE_STATUS, &compiled);
  if (compiled != GL_TRUE) {
    Log("SHADER", "Failed to compile %s shader\n", type == GL_VERTEX_SHADER ? "vertex" : "fragment");
    char reason[1024] = "";
    glGetShaderInfoLog(shader.get(), sizeof reason, nullptr, reason);
    Log("SHADER", "%s\n", reason);
  }
  return shader;
}

std::string Numbered(const char* name, int number) {
  return number ? name + std::to_string(number) : std::string(name);
}

}  // namespace

const ShaderProgram* ShaderProgram::Get(std::string_view name) { return GetVariant(std::string(name), {}); }

const ShaderProgram* ShaderProgram::GetVariant(const std::string& cacheName, const std::string& fragmentPrefix) {
  if (const auto found = programs.find(cacheName); found != programs.end()) return found->second.get();
  const Row* row = FindRow(std::string_view(cacheName).substr(0, cacheName.find(':')));
  if (!row) return nullptr;
  auto& program = programs[cacheName];
  program.reset(new ShaderProgram(cacheName, row->name, fragmentPrefix));
  return program.get();
}

void ShaderProgram::SetFolder(const std::string& name) { folder = name.empty() ? std::string(kDefaultFolder) : name; }

std::vector<std::string_view> ShaderProgram::Names() {
  std::vector<std::string_view> names;
  for (const Row& row : Table()) names.push_back(row.name);
  return names;
}

std::string ShaderProgram::Source(std::string_view program, GLenum type, const std::string& prefix) {
  const Row* row = FindRow(program);
  if (!row) return {};
  std::string source = prefix;
  std::vector<std::string> open;
  AppendSource(std::string(type == GL_VERTEX_SHADER ? row->vertexFile : row->fragmentFile), open, source);
  return source;
}

ShaderProgram::ShaderProgram(std::string name, std::string_view program, std::string prefix)
    : name_(std::move(name)), prefix_(std::move(prefix)), program_(program) {
  position_ = attribute("position");
  for (int i = 0; i < 5; ++i) texCoord_[i] = attribute(Numbered("texCoord", i));
  for (int i = 0; i < 2; ++i) color_[i] = attribute(Numbered("colorPointer", i));
}

int ShaderProgram::attribute(std::string_view name) const {
  const auto& attributes = FindRow(program_)->attributes;
  const auto found = std::ranges::find(attributes, name);
  return found == attributes.end() ? -1 : int(found - attributes.begin());
}

ProgramBuild& ShaderProgram::Current() const {
  const auto found = builds_.find(folder);
  return found != builds_.end() ? found->second : builds_.emplace(folder, Make()).first->second;
}

ProgramBuild ShaderProgram::Make() const {
  const gl::Shader vertex = Compile(GL_VERTEX_SHADER, Source(program_, GL_VERTEX_SHADER)),
                   fragment = Compile(GL_FRAGMENT_SHADER, Source(program_, GL_FRAGMENT_SHADER, prefix_));
  ProgramBuild build;
  build.program = gl::Program(glCreateProgram());
  const GLuint name = build.program.get();
  glAttachShader(name, vertex.get());
  glAttachShader(name, fragment.get());
  const auto& attributes = FindRow(program_)->attributes;
  for (GLuint i = 0; i < attributes.size(); ++i) glBindAttribLocation(name, i, attributes[i].data());
  glLinkProgram(name);

  const auto uniform = [&](const std::string& uniformName) { return glGetUniformLocation(name, uniformName.c_str()); };
  build.projection = uniform("projection"), build.modelView = uniform("modelView");
  for (int i = 0; i < int(build.colors.size()); ++i) build.colors[i] = uniform(Numbered("color", i));
  build.compositingMode = uniform("compositingMode"), build.alphaMode = uniform("alphaMode");
  build.grainModes = uniform("grainModes"), build.grainFormats = uniform("grainFormats");
  build.alphaLocked = uniform("alphaLocked"), build.wet = uniform("wet");

  // Each picture stays on the unit of its number.
  glUseProgram(name);
  for (int unit = 0; unit < 9; ++unit)
    if (const GLint location = uniform(Numbered("inputImageTexture", unit)); location >= 0) glUniform1i(location, unit);
  draw.ForgetProgram();
  return build;
}

}  // namespace engine
