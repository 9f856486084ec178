#pragma once
// Draws with the shipped brushes as the application does, without its window.

#include <QColor>
#include <QImage>
#include <algorithm>
#include <array>
#include <functional>
#include <string>
#include <vector>

#include "engine/engine.h"
#include "tests/support/offscreen.h"
#include "ui/common/tools.h"

class DrawingHand {
 public:
  struct Point {
    double x, y;  // canvas points
  };
  using Path = std::function<Point(double)>;  // along a stroke, 0 to 1
  using Pressure = std::function<double(double)>;
  enum class Grip { Pen, FlatPen, Finger };

  static const Tool& ToolOf(const std::string& file) { return toolOf(PresetName::fromFile(file.c_str())); }

  // Names of the preset files that begin with one of the words; without words all that paint.
  static std::vector<std::string> Presets(const std::vector<std::string>& beginnings) {
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(Offscreen::Assets() + "/xmls")) {
      const std::string name = file.path().filename();
      const Tool& tool = ToolOf(name);
      const auto begins = [&](const std::string& word) { return name.starts_with(word); };
      if (beginnings.empty() ? !tool.fills && !tool.cuts : std::ranges::any_of(beginnings, begins))
        names.push_back(name);
    }
    std::ranges::sort(names);
    return names;
  }

  // A sheet with white paper and an empty layer on it. Sizes in points.
  DrawingHand(int width, int height, int scale)
      : width_(width * scale), height_(height * scale), scale_(scale), screen_(width_, height_) {
    Engine_SetHost({.assets = Offscreen::Assets(), .temporary = std::filesystem::temp_directory_path()});
    Engine_Reset();
    screen_.Bind();
    Engine_OnSurfaceCreated(width_, height_, scale, scale);
    Engine_OnSurfaceChanged(width_, height_, scale, scale);
    Engine_SetFrame(0, 0, width_, height_);
    const std::array white{1.f, 1.f, 1.f, 1.f};
    Engine_SetPaper("papers/finegrain.paper.png", white.data(), "grains/Paper 11 smooth.grain.pvr",
                    "grains/Paper 11 smooth.grey.pvr", nullptr, 0);
    Engine_AddLayer(0);
    Frame();
    Engine_SetCurrentLayerIndex(1);
  }
  ~DrawingHand() { Engine_Reset(); }

  // With what the application's settings send after each load.
  bool Load(const std::string& preset) {
    bool loaded = false;
    float opacity = 0, size = 0;
    Engine_LoadPreset("xmls/" + preset,
                      hostAnswer("onPresetLoaded", [&](bool ok, float, float alpha, float width, int, bool) {
                        loaded = ok, opacity = alpha, size = width;
                      }));
    Frame();
    const Tool& tool = ToolOf(preset);
    Engine_SetOpacity(opacity);
    if (!tool.hasCells) Engine_SetSize(size);
    Engine_SetTexture(Engine_GetTexture());
    Engine_SetContrast(Engine_GetContrast());
    Engine_SetColorBlending(tool.blendsColors);
    Engine_SetTextureEnabled(Engine_HasTexture());
    Engine_SetStrokeCompositingMode(tool.darkens ? 5 : 0);
    return loaded;
  }
  void Lay(const QImage& picture, int layer) {
    const QImage rgba = picture.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    Engine_SetLayerBaseRawData(layer, makeBytes(rgba.constBits(), rgba.sizeInBytes()), nullptr);
    Frame();
  }
  void Color(QColor c) { Engine_SetColor(c.redF(), c.greenF(), c.blueF()); }

  // 240 samples a second, `together` of them in a frame.
  void Stroke(Grip grip, const Path& path, double milliseconds, const Pressure& pressure, int together = 4) {
    const float altitude = grip == Grip::FlatPen ? 0.35f : 1.2f;
    const int samples = std::max(2, int(milliseconds / 1000 * 240));
    for (int i = 0; i <= samples; ++i) {
      const double t = double(i) / samples;
      const Point point = path(t);
      const float x = point.x * scale_, y = point.y * scale_, force = pressure(t);
      time_ += i % 6 ? 4 : 5;
      if (grip == Grip::Finger)
        (i == 0 ? Engine_OnTouchBegan : i == samples ? Engine_OnTouchEnded : Engine_OnTouchMoved)(time_, x, y);
      else if (i == 0)
        Engine_OnStylusTouchBegan(time_, 1, x, y, force, altitude, 0.8f, 0.6f);
      else
        (i == samples ? Engine_OnStylusTouchEnded : Engine_OnStylusTouchMoved)(time_, x, y, force, altitude, 0.8f,
                                                                               0.6f);
      if (i % together == together - 1) Frame();
    }
    Frame();
    time_ += 200;
  }
  void Tap(Point point) {
    Engine_Tap(float(point.x * scale_), float(point.y * scale_));
    Frame();
  }
  void Dry() {
    Engine_Dry();
    Frame();
  }
  void Frame() {
    Engine_OnDrawFrame();
    screen_.Show();
  }

  // What the view shows.
  QImage Picture() {
    Frame();
    const std::vector<std::uint8_t> pixels = screen_.Pixels();
    return QImage(pixels.data(), width_, height_, QImage::Format_RGBA8888_Premultiplied).copy();
  }
  QImage LayerPicture(int layer) {
    QImage picture(width_, height_, QImage::Format_RGBA8888_Premultiplied);
    picture.fill(Qt::transparent);
    Engine_GetLayerCurrentRawData(layer,
                                  hostAnswer("onLayerRawDataReady",
                                             [&](int, Bytes rgba) {
                                               if (rgba) std::copy(rgba->begin(), rgba->end(), picture.bits());
                                             }),
                                  width_, height_, 0);
    Frame();
    return picture;
  }

 private:
  int width_, height_, scale_;
  Offscreen screen_;
  std::int64_t time_ = 1000;
};
