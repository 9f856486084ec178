#pragma once
// A drawing without a window, for tests that draw as the canvas does.

#include <cmath>

#include "engine/engine.h"
#include "tests/support/offscreen.h"

class Drawing {
 public:
  static constexpr int kWidth = 192, kHeight = 160;

  Drawing() : surface_(kWidth, kHeight) {
    Engine_SetHost({.assets = Offscreen::Assets(), .log = [this](auto, auto message) { log += message; }});
    Restart();
  }
  ~Drawing() {
    Engine_SetUndoListener(nullptr);
    Engine_Reset();
  }

  void Restart() {
    Engine_Reset();
    surface_.Bind();
    Engine_OnSurfaceCreated(kWidth, kHeight, 1, 1);
    Engine_OnSurfaceChanged(kWidth, kHeight, 1, 1);
    Engine_SetFrame(0, 0, kWidth, kHeight);
    Frame();
  }
  void Frame() {
    Engine_OnDrawFrame();
    surface_.Show();
    log.clear();
  }
  // Loads "xmls/NAME.xml".
  void Take(const std::string& tool) {
    Engine_LoadPreset("xmls/" + tool + ".xml", nullptr);
    Frame();
  }

  // A curve from a to b with rising pressure; a frame for every few samples.
  void Begin(float x, float y) { Engine_OnStylusTouchBegan(time += 8, 1, x, y, 0.3f, 1.2f, 1, 0); }
  void Move(float x, float y, float pressure) { Engine_OnStylusTouchMoved(time += 8, x, y, pressure, 1.2f, 1, 0); }
  void End(float x, float y) {
    Engine_OnStylusTouchEnded(time += 8, x, y, 0, 1.2f, 1, 0);
    Frame();
  }
  void Stroke(float ax, float ay, float bx, float by, int samples = 12, int samplesPerFrame = 4) {
    Begin(ax, ay);
    for (int i = 1; i < samples; ++i) {
      const float t = float(i) / float(samples), bend = 12 * std::sin(t * 6);
      Move(ax + (bx - ax) * t + bend, ay + (by - ay) * t - bend, 0.3f + 0.6f * t);
      if (i % samplesPerFrame == 0) Frame();
    }
    End(bx, by);
  }
  void Tap(float x, float y) {
    Engine_Tap(x, y);
    Frame();
  }

  std::vector<std::uint8_t> Pixels() const { return surface_.Pixels(); }

  std::int64_t time = 1000;
  std::string log;  // of the last frame

 private:
  Offscreen surface_;
};
