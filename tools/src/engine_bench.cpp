// libraries: engine
// How fast the engine is: one line a figure, with its goal. Other programs disturb every clock, so figures are ratios
// within one run or medians, wherever that is possible.
//
//   engine_bench [beginning of a name …]
#include <dlfcn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/brush/brush.h"
#include "engine/renderer.h"
#include "tests/support/offscreen.h"
#include "tools/src/gles_stamp.h"
#include "tools/src/goals.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

int readBacks = 0;

double Milliseconds(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double Share(std::vector<double> values, double share) {
  std::ranges::sort(values);
  return values.empty() ? 0 : values[std::min(values.size() - 1, std::size_t(values.size() * share))];
}
double Median(std::vector<double> values) { return Share(std::move(values), 0.5); }

// --- Stamping alone ----------------------------------------------------------------------------------------------

constexpr int kCanvas = 2048, kSamplesInFrame = 4;

double EngineDabsPerSecond(StrokeContext& context, double radius, int samples, bool onRoughPaper = false) {
  static const Layer layer(kCanvas, kCanvas, {}, Layer::Depth::HalfFloat);
  Brush brush(context);
  brush.SetBrushWidth(2 * radius);
  brush.SetBrushName("brushDab:0");
  brush.SetShader(onRoughPaper ? "texturedPremultipliedAlphaOnlyShader" : "coloredPremultipliedAlphaOnlyShader");
  if (onRoughPaper) {
    brush.SetTextureName("papers/finegrain.grey.png");
    brush.texture.mode = TextureMode_FromName("height");
    brush.texture.blendFactor = 0.6f;
  }
  brush.dab.color = {0.6f, 0.5f, 0.7f, 0.12f};
  brush.stroke.flow = 0.1f;
  layer.BindFramebuffer();
  draw.projection = Matrix::Points(kCanvas, kCanvas);
  draw.modelView = {};
  glFinish();

  auto place = [](int i) {
    const ReferenceSample sample = referenceSample(i, kCanvas);
    return Vec2{float(sample.x), float(sample.y)};
  };
  double length = 0;
  const double start = processorSeconds();
  {
    brush.BeginStroke(place(0));
    for (int i = 1; i < samples; ++i) {
      const Segment segment{place(i - 1), place(i)};
      length += Length(segment.to - segment.from);
      brush.StrokeSegment(segment);
      if (i % kSamplesInFrame != kSamplesInFrame - 1 && i != samples - 1) continue;
      Rect touched;
      brush.FlushSegment(true, touched);
      glFinish();
    }
    brush.EndStroke();
  }
  return length / (radius / 5) / (processorSeconds() - start);
}

// Dabs a second by radius, of the program beside this one; empty when it wasn't built.
std::map<int, double> MypaintDabsPerSecond() {
  std::map<int, double> speeds;
  const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "libmypaint_stroke";
  if (!fs::exists(program)) return speeds;
  FILE* output = popen(("OMP_NUM_THREADS=1 '" + program.string() + "'").c_str(), "r");
  double radius, speed;
  while (output && std::fscanf(output, "%lf %lf", &radius, &speed) == 2) speeds[int(radius)] = speed;
  if (output) pclose(output);
  return speeds;
}

void Stamping() {
  const auto mypaint = MypaintDabsPerSecond();
  const Offscreen screen(64, 64);
  Engine_SetHost({.assets = Offscreen::Assets()});
  Engine_Reset();
  Engine_OnSurfaceCreated(kCanvas, kCanvas, 1, 1);
  StrokeContext context;
  GlesStamp reference(kCanvas);
  draw.Forget();
  const struct {
    double radius, goal;
    int samples;
  } cases[] = {{4, 0.5, 2400}, {16, 0.8, 2400}, {64, 0.8, 1200}, {128, 0.8, 600}};
  for (const auto& [radius, goal, samples] : cases) {
    std::vector<double> ratios, speeds;
    for (int round = -1; round < (radius < 50 ? 25 : 9); ++round) {
      const double best = reference.DabsPerSecond(radius, samples, kSamplesInFrame);
      draw.Forget();
      const double ours = EngineDabsPerSecond(context, radius, samples);
      if (round < 0) continue;  // compiles the programs
      ratios.push_back(ours / best);
      speeds.push_back(ours);
    }
    const std::string name = "stamps, radius " + std::to_string(int(radius));
    goals::atLeast(name + ", share of plain GL", Median(ratios), goal);
    std::printf("%-44s %10.0f /s", name.c_str(), Median(speeds));
    if (const auto known = mypaint.find(int(radius)); known != mypaint.end())
      std::printf("   %.1f times libmypaint", Median(speeds) / known->second);
    std::puts("");
    std::vector<double> rough;
    for (int round = 0; round < 5; ++round) rough.push_back(EngineDabsPerSecond(context, radius, samples, true));
    std::printf("%-44s %10.0f /s\n", (name + ", rough paper").c_str(), Median(rough));
  }
}

// --- Frames ------------------------------------------------------------------------------------------------------

// A plain round brush on a canvas that the view shows pixel by pixel.
class Sheet {
 public:
  Sheet(int canvas, int layers) : screen_(kView, kView) {
    Engine_SetHost({.assets = Offscreen::Assets()});
    Engine_Reset();
    Engine_OnSurfaceCreated(canvas, canvas, 1, 1);
    Engine_OnSurfaceChanged(kView, kView, 1, 1);
    Engine_SetFrame(0, 0, canvas, canvas);
    const auto paint = makeBytes(std::vector<std::uint8_t>(std::size_t(canvas) * canvas * 4, 40));
    while (Engine_GetLayerCount() < layers) {
      Engine_AddLayer(0);
      Engine_OnDrawFrame();
    }
    for (int i = 0; i < layers; ++i) Engine_SetLayerBaseRawData(i, paint, nullptr);
    Engine_OnDrawFrame();
    Engine_SetCurrentLayerIndex(layers / 2);
  }

  void Load(const std::string& preset) {
    Engine_LoadPreset(preset, nullptr);
    Engine_OnDrawFrame();
    Engine_SetColor(0.1f, 0.2f, 0.6f);
  }

  // Draws the reference stroke at 240 samples a second, inside a square of this size. Milliseconds of each frame.
  std::vector<double> Stroke(int samples, double square, double offset = 0) {
    std::vector<double> frames;
    for (int i = 0; i < samples; ++i) {
      const ReferenceSample sample = referenceSample(i, square);
      const auto time = ++clock_ * 25 / 6;
      const float x = sample.x + offset, y = sample.y + offset;
      if (i == 0)
        Engine_OnTouchBegan(time, x, y);
      else if (i < samples - 1)
        Engine_OnTouchMoved(time, x, y);
      else
        Engine_OnTouchEnded(time, x, y);
      if (i % kSamplesInFrame == kSamplesInFrame - 1) frames.push_back(Frame());
    }
    Frame();
    return frames;
  }

  // A pen on a large circle, so many points a second.
  std::vector<double> Circle(int samples, double speed) {
    constexpr double kRadius = 300;
    std::vector<double> frames;
    for (int i = 0; i < samples; ++i) {
      const double angle = speed / 240 * i / kRadius;
      const float x = 500 + kRadius * std::cos(angle), y = 500 + kRadius * std::sin(angle);
      const auto time = ++clock_ * 25 / 6;
      if (i == 0)
        Engine_OnStylusTouchBegan(time, 1, x, y, 0.5f, 1.2f, 1, 0);
      else
        (i < samples - 1 ? Engine_OnStylusTouchMoved : Engine_OnStylusTouchEnded)(time, x, y, 0.5f, 1.2f, 1, 0);
      if (i % kSamplesInFrame == kSamplesInFrame - 1) frames.push_back(Frame());
    }
    Frame();
    return frames;
  }

  double Frame() {
    return Milliseconds([this] {
      Engine_OnDrawFrame();
      screen_.Show();
      glFinish();
    });
  }

 private:
  static constexpr int kView = 1024;
  Offscreen screen_;
  std::int64_t clock_ = 0;
};

class PresetFile {
 public:
  explicit PresetFile(const char* xml) { std::ofstream(path_) << xml; }
  ~PresetFile() { fs::remove(path_); }
  std::string path() const { return path_.string(); }

 private:
  fs::path path_ = fs::temp_directory_path() / ("engine_bench-" + std::to_string(getpid()) + ".xml");
};
constexpr const char* kRound =
    R"(<Preset><Brush id="b" brushWidth="32" brushName="brushDab:0" color.a="0.12" flow="0.1"
       shader="coloredPremultipliedAlphaOnlyShader"/></Preset>)";

void Frames() {
  const PresetFile round(kRound);
  constexpr double kSquare = 900;
  auto median = [&](int canvas, int layers) {
    Sheet sheet(canvas, layers);
    sheet.Load(round.path());
    sheet.Stroke(40, kSquare);
    return Median(sheet.Stroke(1200, kSquare));
  };
  double one = 1e9, five = 1e9, small = 1e9;  // the best of several: other programs can only lengthen a frame
  for (int i = 0; i < 6; ++i) {
    one = std::min(one, median(kCanvas, 1));
    five = std::min(five, median(kCanvas, 5));
    small = std::min(small, median(kCanvas / 2, 1));
  }
  goals::atMost("frame with 5 layers / with 1", five / one, 2.5, "");
  goals::atMost("frame on 2048 x 2048 / on 1024 x 1024", one / small, 1.2, "");

  Sheet sheet(kCanvas, 2);
  sheet.Load(round.path());
  sheet.Stroke(40, kSquare);
  readBacks = 0;
  // The curve closes after ten seconds, so that the same stretch comes again.
  const std::vector<double> frames = sheet.Stroke(kReferenceSamples + 480, kSquare);
  const int strokeReads = readBacks;
  const auto second = frames.begin() + 240 / kSamplesInFrame, later = second + kReferenceSamples / kSamplesInFrame;
  goals::atMost("frame after 11 seconds of a stroke / after 1",
                Median({later, later + 50}) / Median({second, second + 50}), 1.2, "");
  goals::atMost("frame, median", Median(frames), 8, "ms");
  // One read at the end keeps the pixels below the stroke for undo.
  goals::atMost("pictures read back in a whole stroke", strokeReads, 1, "");
  sheet.Load("xmls/pencil.01.xml");
  goals::atMost("frame of a pencil / of a plain brush",
                Median(sheet.Stroke(kReferenceSamples, kSquare)) / Median(frames), 2.5, "");

  sheet.Load("xmls/ink.01.xml");  // its end is tapered: there a slow pen has told of thousands of points
  std::vector<double> ratios;
  for (int i = 0; i < 5; ++i) {
    const std::vector<double> slow = sheet.Circle(1600, 10), quick = sheet.Circle(400, 1000);
    ratios.push_back(Median({slow.end() - 100, slow.end()}) / Median(quick));
  }
  goals::atMost("frame of a slow pen / of a quick one", Median(ratios), 2, "");

  sheet.Load("xmls/watercolor.02.xml");  // tapered, too, but not led by what comes next
  const auto after10Seconds = [&](double speed) {
    const std::vector<double> frames = sheet.Circle(2400, speed);
    return Median({frames.end() - 50, frames.end()}) / Median({frames.begin() + 60, frames.begin() + 110});
  };
  goals::atMost("frame of a pen that has rested for 10 seconds / for 1", after10Seconds(0.5), 4, "");
  goals::atMost("the same of one that is quite still", after10Seconds(0), 2, "");
}

void Undo() {
  Sheet sheet(kCanvas, 2);
  std::vector<double> times;
  for (int i = 0; i < 40; ++i) {
    Renderer().dirty = {float(20 * i), 300, 512, 512};
    glFinish();
    times.push_back(Milliseconds([] { Renderer().layers.StackLayer(1); }));
  }
  goals::atMost("undo snapshot of 512 x 512", Median(times), 5, "ms");
}

// --- Presets that ship -------------------------------------------------------------------------------------------

void SetWidth(float points) {
  float low = 0, high = 1;
  for (int i = 0; i < 20; ++i) {
    const float middle = (low + high) / 2;
    Engine_SetSize(middle);
    (Engine_GetSize() < points ? low : high) = middle;
  }
}

void Watercolour() {
  Sheet sheet(kCanvas, 2);
  sheet.Load("xmls/watercolor.01.xml");
  SetWidth(150);
  sheet.Stroke(400, 900);  // each program drawn with once
  Engine_Dry();
  sheet.Frame();
  goals::atMost("watercolour 150 wide, 99 of 100 frames", Share(sheet.Stroke(kReferenceSamples, 900), 0.99), 33, "ms");
}

// With one thread: waking eight for each of its passes takes longer than drying a small wash.
void Drying() {
  Sheet sheet(kCanvas, 2);
  sheet.Load("xmls/watercolor.01.xml");
  auto drying = [&](double square) {
    std::vector<double> times;
    for (int i = 0; i < 7; ++i) {
      sheet.Stroke(400, square);
      Engine_Dry();
      times.push_back(sheet.Frame());
    }
    return Median(times);
  };
  SetWidth(30);
  drying(100);
  const double small = drying(200), large = drying(1000);
  std::printf("%-44s %10.2f ms\n", "drying 1000 x 1000", large);
  goals::atMost("drying 200 x 200 / drying 1000 x 1000", small / large, 0.4, "");
}

void Presets() {
  Sheet sheet(kCanvas, 2);
  const char* names[] = {"pencil.01", "watercolor.01", "pen.01", "pastel.01", "eraser.01"};
  std::vector<double> times;
  for (int round = 0; round < 6; ++round)
    for (const char* name : names) {
      const double ms = Milliseconds([&] {
        sheet.Load("xmls/" + std::string(name) + ".xml");
        sheet.Stroke(2 * kSamplesInFrame, 300);
      });
      if (round > 0) times.push_back(ms);
    }
  goals::atMost("preset change and first line, the slowest", Share(times, 0.95), 50, "ms");
}

// The software renderer reads its number of threads once, so every group has a process of its own.
bool Run(int threads, void (*measure)()) {
  std::fflush(stdout);
  const pid_t child = fork();
  if (child == 0) {
    setenv("LP_NUM_THREADS", std::to_string(threads).c_str(), 1);
    measure();
    std::fflush(stdout);
    _exit(goals::exitCode());
  }
  int status = 0;
  waitpid(child, &status, 0);
  return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

}  // namespace

// Stands before the library's own, to count.
extern "C" void glReadPixels(GLint x, GLint y, GLsizei width, GLsizei height, GLenum format, GLenum type, void* to) {
  static const auto real = reinterpret_cast<decltype(&glReadPixels)>(dlsym(RTLD_NEXT, "glReadPixels"));
  ++readBacks;
  real(x, y, width, height, format, type, to);
}

int main(int argc, char** argv) {
  const struct {
    const char* name;
    int threads;
    void (*measure)();
  } groups[] = {{"stamps", 1, Stamping},         {"frames", 1, Frames}, {"undo", 1, Undo},
                {"watercolour", 8, Watercolour}, {"drying", 1, Drying}, {"presets", 8, Presets}};
  bool fine = true;
  for (const auto& group : groups) {
    bool wanted = argc < 2;
    for (int i = 1; i < argc; ++i) wanted = wanted || std::strncmp(group.name, argv[i], std::strlen(argv[i])) == 0;
    if (wanted && !Run(group.threads, group.measure)) {
      std::fprintf(stderr, "%s missed a goal or ended early\n", group.name);
      fine = false;
    }
  }
  return fine ? 0 : 1;
}
