#pragma once
// Plays a script of strokes, layer operations, pictures and presets on an engine without a window.

#include <charconv>
#include <cmath>
#include <fstream>
#include <functional>
#include <iterator>
#include <memory>
#include <sstream>
#include <stdexcept>

#include "engine/engine.h"
#include "engine/gl/png.h"
#include "tests/support/offscreen.h"

class Player {
 public:
  using Words = std::vector<std::string>;
  struct Command {
    const char* name;
    const char* arguments;
    std::size_t least;  // arguments
    std::function<void(const Words&)> run;
  };

  explicit Player(std::function<void(std::string_view)> log = {}) : log_(std::move(log)) {}
  ~Player() {
    if (surface_) Engine_Reset();
  }

  // Throws std::runtime_error with the line's number when something can't be done.
  void Play(std::istream& script) {
    std::string line;
    for (int number = 1; std::getline(script, line); ++number) {
      std::istringstream text(line.substr(0, line.find('#')));
      const Words words{std::istream_iterator<std::string>(text), {}};
      if (words.empty()) continue;
      try {
        Run(words);
      } catch (const std::exception& error) {
        throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
      }
    }
  }
  void Play(const std::string& script) {
    std::istringstream text(script);
    Play(text);
  }

  std::vector<std::uint8_t> Pixels() {
    Frame();
    return surface_->Pixels();
  }
  std::vector<std::uint8_t> LayerPixels(int index) {  // empty when the layer is
    Bytes pixels;
    Engine_GetLayerCurrentRawData(index, hostAnswer("onLayerRawDataReady", [&](int, Bytes rgba) { pixels = rgba; }), 0,
                                  0, 1);
    Frame();
    return pixels ? *pixels : std::vector<std::uint8_t>();
  }

  // Also a file's whole path, with spaces in it.
  void Load(const std::string& preset) {
    bool answered = false;
    const std::string file = preset.ends_with(".xml") ? preset : "xmls/" + preset + ".xml";
    if (file == preset_) return;
    Engine_LoadPreset(file, hostAnswer("onPresetLoaded", [&](bool loaded, float, float, float, int mode, bool) {
                        answered = loaded;
                        Engine_SetStrokeCompositingMode(mode);
                      }));
    Frame();
    if (!answered) throw std::runtime_error("the preset " + preset + " can't be loaded");
    preset_ = file;
  }

  const std::vector<Command>& commands() const { return commands_; }

 private:
  static float Number(const std::string& word) {
    const char* const end = word.data() + word.size();
    float value = 0;
    const auto [rest, problem] = std::from_chars(word.data(), end, value);  // in no language's way
    if (rest != end || problem != std::errc()) throw std::runtime_error("\"" + word + "\" is no number");
    return value;
  }
  static int Integer(const std::string& word) { return int(Number(word)); }

  void Run(const Words& words) {
    for (const Command& command : commands_)
      if (command.name == words[0]) {
        const Words arguments(words.begin() + 1, words.end());
        if (arguments.size() < command.least) throw std::runtime_error(words[0] + " wants: " + command.arguments);
        if (words[0] != "canvas" && !surface_) Open(800, 600, 1);
        return command.run(arguments);
      }
    throw std::runtime_error("there is no command \"" + words[0] + "\"");
  }

  void Open(int width, int height, float scale) {
    if (surface_) throw std::runtime_error("canvas comes first, and once");
    if (width < 1 || height < 1 || width > 8192 || height > 8192 || !(scale > 0))
      throw std::runtime_error("no size for a canvas");
    surface_ = std::make_unique<Offscreen>(width, height);
    width_ = width, height_ = height;
    Engine_SetHost({.assets = Offscreen::Assets(), .log = [this](auto, auto message) {
                      if (log_) log_(message);
                    }});
    Engine_Reset();
    surface_->Bind();
    Engine_OnSurfaceCreated(width, height, scale, scale);
    Engine_OnSurfaceChanged(width, height, scale, scale);
    Engine_SetFrame(0, 0, width, height);
    Engine_SetCurrentLayerIndex(1);
    Frame();
  }
  void Frame() {
    Engine_OnDrawFrame();
    surface_->Show();
  }

  // A line through points "x,y" or "x,y,pressure", round at its corners, as a hand would draw it at an even speed.
  void Stroke(const Words& points) {
    struct Point {
      float x, y, pressure;
    };
    std::vector<Point> path;
    bool stylus = false;
    for (const std::string& word : points) {
      std::istringstream text(word);
      std::string part;
      float values[3] = {0, 0, 0.5f};
      int count = 0;
      while (count < 3 && std::getline(text, part, ',')) values[count++] = Number(part);
      if (count < 2) throw std::runtime_error("\"" + word + "\" is no point");
      stylus |= count == 3;
      path.push_back({values[0], values[1], values[2]});
    }
    const auto send = [&](int phase, const Point& p) {
      time_ += 4;
      if (!stylus)
        return (phase == 0   ? Engine_OnTouchBegan
                : phase == 1 ? Engine_OnTouchMoved
                             : Engine_OnTouchEnded)(time_, p.x, p.y);
      if (phase == 0) return Engine_OnStylusTouchBegan(time_, 1, p.x, p.y, p.pressure, 1.2f, 1, 0);
      (phase == 1 ? Engine_OnStylusTouchMoved : Engine_OnStylusTouchEnded)(time_, p.x, p.y, p.pressure, 1.2f, 1, 0);
    };
    send(0, path.front());
    int samples = 0;
    const auto at = [&](std::size_t i) { return path[std::min(i, path.size() - 1)]; };
    for (std::size_t i = 0; i + 1 < path.size(); ++i) {
      const Point before = at(i ? i - 1 : 0), a = at(i), b = at(i + 1), after = at(i + 2);
      const int steps = std::max(1, int(std::hypot(b.x - a.x, b.y - a.y) / kStep));
      for (int k = 1; k <= steps; ++k) {
        const float t = float(k) / float(steps);
        const auto curve = [&](float p, float q, float r, float s) {
          return q + t / 2 * (r - p + t * (2 * p - 5 * q + 4 * r - s + t * (3 * (q - r) + s - p)));
        };
        send(1, {curve(before.x, a.x, b.x, after.x), curve(before.y, a.y, b.y, after.y),
                 a.pressure + t * (b.pressure - a.pressure)});
        if (++samples % 4 == 0) Frame();
      }
    }
    send(2, path.back());
    Frame();
  }

  void Touch(int phase, const Words& w) {
    const std::int64_t time = time_ = std::stoll(w[0]);
    const float x = Number(w[1]), y = Number(w[2]);
    if (w.size() == 3)
      return (phase == 0 ? Engine_OnTouchBegan : phase == 1 ? Engine_OnTouchMoved : Engine_OnTouchEnded)(time, x, y);
    const auto value = [&](std::size_t i, float otherwise) { return w.size() > i ? Number(w[i]) : otherwise; };
    const float pressure = value(3, 0.5f), altitude = value(4, 1.2f), ax = value(5, 1), ay = value(6, 0);
    if (phase == 0) return Engine_OnStylusTouchBegan(time, 1, x, y, pressure, altitude, ax, ay);
    (phase == 1 ? Engine_OnStylusTouchMoved : Engine_OnStylusTouchEnded)(time, x, y, pressure, altitude, ax, ay);
  }

  // The outline itself is the area that is filled.
  void Lasso(const Words& points) {
    Engine_SetTesselationListener(hostAnswer("onTesselationNeeded", [](std::vector<float> outline) {
      const auto count = std::int64_t(outline.size() / 2);
      Engine_SetTesselationResult({.pathCount = 1, .points = std::move(outline), .pathInfos = {{0, count}}});
    }));
    Load("fill");
    Stroke(points);
    Engine_SetTesselationListener(nullptr);
  }

  static Bytes File(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    if (!file) throw std::runtime_error("there is no file " + name);
    return makeBytes(std::vector<std::uint8_t>(std::istreambuf_iterator<char>(file), {}));
  }
  void Save(const std::string& name, int width, int height, const std::vector<std::uint8_t>& rgba) {
    const auto png = engine::Png_EncodeRGBA(width, height, rgba.empty() ? nullptr : rgba.data());
    std::ofstream file(name, std::ios::binary);
    file.write(reinterpret_cast<const char*>(png.data()), std::streamsize(png.size()));
    if (png.empty() || !file) throw std::runtime_error(name + " can't be written");
  }

  static constexpr float kStep = 5;  // pixels between samples

  std::function<void(std::string_view)> log_;
  std::unique_ptr<Offscreen> surface_;
  int width_ = 0, height_ = 0;
  std::int64_t time_ = 1000;
  std::string preset_;

  const std::vector<Command> commands_{
      {"canvas", "WIDTH HEIGHT [SCALE]   pixels, and pixels in a point; 800 600 1 when it is left out", 2,
       [this](const Words& w) { Open(Integer(w[0]), Integer(w[1]), w.size() > 2 ? Number(w[2]) : 1); }},
      {"paper", "FILE [R G B]   as in papers/canvas.paper.png; \"none\" is plain", 1,
       [this](const Words& w) {
         const float color[] = {w.size() > 3 ? Number(w[1]) : 1, w.size() > 3 ? Number(w[2]) : 1,
                                w.size() > 3 ? Number(w[3]) : 1, 1};
         Engine_SetPaper(w[0] == "none" ? "" : w[0], color, "", "", nullptr, 1);
         Frame();
       }},
      {"preset", "NAME   as in pencil.01", 1, [this](const Words& w) { Load(w[0]); }},
      {"color", "R G B   0 to 1", 3, [](const Words& w) { Engine_SetColor(Number(w[0]), Number(w[1]), Number(w[2])); }},
      {"size", "0..1", 1, [](const Words& w) { Engine_SetSize(Number(w[0])); }},
      {"opacity", "0..1", 1, [](const Words& w) { Engine_SetOpacity(Number(w[0])); }},
      {"texture", "0..1", 1, [](const Words& w) { Engine_SetTexture(Number(w[0])); }},
      {"contrast", "0..1", 1, [](const Words& w) { Engine_SetContrast(Number(w[0])); }},
      {"erase", "0 or 1", 1, [](const Words& w) { Engine_SetEraseMode(Integer(w[0])); }},
      {"stroke", "X,Y[,PRESSURE] …   a curve through these view pixels; without pressure it is a finger", 1,
       [this](const Words& w) { Stroke(w); }},
      {"lasso", "X,Y …   fills the area inside", 3, [this](const Words& w) { Lasso(w); }},
      {"tap", "X Y", 2,
       [this](const Words& w) {
         Engine_Tap(Number(w[0]), Number(w[1]));
         Frame();
       }},
      {"down", "MS X Y [PRESSURE [ALTITUDE AZIMUTH_X AZIMUTH_Y]]   a recorded sample", 3,
       [this](const Words& w) { Touch(0, w); }},
      {"move", "as down", 3, [this](const Words& w) { Touch(1, w); }},
      {"up", "as down", 3, [this](const Words& w) { Touch(2, w); }},
      {"frame", "  draws what was recorded since the last one", 0, [this](const Words&) { Frame(); }},
      {"cancel", "  the stroke in progress", 0, [](const Words&) { Engine_CancelStroke(); }},
      {"dry", "", 0,
       [this](const Words&) {
         Engine_Dry();
         Frame();
       }},
      {"undo", "[TIMES]", 0, [this](const Words& w) { Repeat(Engine_Undo, w); }},
      {"redo", "[TIMES]", 0, [this](const Words& w) { Repeat(Engine_Redo, w); }},
      {"current", "LAYER   0 is the background; it starts with 1", 1,
       [](const Words& w) { Engine_SetCurrentLayerIndex(Integer(w[0])); }},
      {"add", "  a layer on top", 0, Queued([](const auto&) { Engine_AddLayer(1); })},
      {"delete", "LAYER", 1, Queued([](const auto& n) { Engine_DeleteLayer(n[0]); })},
      {"clear", "LAYER", 1, Queued([](const auto& n) { Engine_EraseLayer(n[0], 1); })},
      {"duplicate", "LAYER", 1, Queued([](const auto& n) { Engine_DuplicateLayer(n[0]); })},
      {"reorder", "FROM TO", 2, Queued([](const auto& n) { Engine_MoveLayer(n[0], n[1]); })},
      {"merge", "LAYER ONTO", 2, Queued([](const auto& n) { Engine_MergeLayers(n[0], n[1]); })},
      {"flip", "LAYER HORIZONTALLY", 2, Queued([](const auto& n) { Engine_FlipLayer(n[0], n[1]); })},
      {"hide", "LAYER 0|1", 2, Queued([](const auto& n) { Engine_SetLayerHidden(n[0], n[1]); })},
      {"mode", "LAYER NUMBER   1 multiply, 2 screen, …", 2,
       Queued([](const auto& n) { Engine_SetLayerCompositingMode(n[0], n[1]); })},
      {"lock", "LAYER 0|1   its alpha", 2, Queued([](const auto& n) { Engine_SetLayerAlphaLocked(n[0], n[1]); })},
      {"layeropacity", "LAYER 0..1", 2,
       [this](const Words& w) {
         Engine_SetLayerOpacity(Integer(w[0]), 1, Number(w[1]));
         Frame();
       }},
      {"picture", "LAYER FILE   a PNG, stretched over the layer", 2,
       [this](const Words& w) {
         Engine_SetLayerBasePNG(Integer(w[0]), File(w[1]), nullptr);
         Frame();
       }},
      {"bucket", "LAYER X Y   fills with the colour", 3,
       [this](const Words& w) {
         Engine_FillLayerWithColorAtPosition(Integer(w[0]), {}, Number(w[1]), Number(w[2]), 1, 0, 1);
         Frame();
       }},
      {"mask", "FILE   regions that strokes stay inside of; \"none\" ends it", 1,
       [this](const Words& w) {
         ShaderProgram_SetFolder(w[0] == "none" ? "" : "shaders~coloring/");
         Engine_SetMaskFileName(w[0] == "none" ? "" : w[0]);
         Frame();
       }},
      {"lift", "LAYER   as a sticker, which strokes then move", 1,
       Queued([](const auto& n) { Engine_CreateStickerFromLayer(n[0]); })},
      {"drop", "  lays the sticker down", 0, Queued([](const auto&) { Engine_CommitSticker(); })},
      {"view", "X Y WIDTH HEIGHT   where the canvas lies in the picture", 4,
       Queued([](const auto& n) { Engine_SetFrame(n[0], n[1], n[2], n[3]); })},
      {"save", "FILE   what is seen", 1, [this](const Words& w) { Save(w[0], width_, height_, Pixels()); }},
      {"savelayer", "LAYER FILE", 2,
       [this](const Words& w) {
         auto pixels = LayerPixels(Integer(w[0]));
         if (pixels.empty()) pixels.resize(std::size_t(4) * width_ * height_);
         Save(w[1], width_, height_, pixels);
       }},
  };

  std::function<void(const Words&)> Queued(std::function<void(const std::vector<int>&)> operation) {
    return [this, operation](const Words& words) {
      std::vector<int> numbers;
      for (const std::string& word : words) numbers.push_back(Integer(word));
      operation(numbers);
      Frame();
    };
  }
  void Repeat(void (*operation)(), const Words& words) {
    for (int i = 0, times = words.empty() ? 1 : Integer(words[0]); i < times; ++i) operation();
    Frame();
  }
};
