#pragma once
// A small sheet with its canvas, on a device of its own, drawn by the real engine.

#include <gtest/gtest.h>

#include "services/info_settings.h"
#include "tests/support/stage.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/canvas/stylus/stylus_state.h"

struct CanvasStage : testing::Test, Object, QuilloraViewDelegate {
  static constexpr int kWidth = 200, kHeight = 120;

  Stage stage;
  Ref<QuilloraView> view;
  PresetName preset{"marker.02"};
  QColor picked;
  int touchesReceived = 0, strokesFinished = 0, fingersIgnored = 0;
  QString undoShown;  // + or - each time the buttons are told whether there is something to undo
  int pattern = 2;

  void SetUp() override {
    drawingHost().drawingOpened = true;
    QuilloraStylusState::shared().pressureEnabled = true;
    view = make<QuilloraView>(QRectF(0, 0, kWidth, kHeight));
    view->quilloraDelegate = this;
    stage.root().addSubview(view);
    Engine_SetColor(1, 0, 0);
    view->display();
    view->display();
  }

  QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
  void choose(const char* name) {
    preset = {name};
    view->setCutting(preset.bare == "cutter");
    Engine_LoadPreset(preset.path().toStdString(), {});
    view->display();
  }
  QImage shown() {
    view->display();
    return view->pixels();
  }
  bool isRed(QPoint p) { return isRed(shown().pixelColor(p * int(view->contentScaleFactor()))); }
  static bool isRed(const QColor& c) { return c.red() > 180 && c.green() < 120 && c.blue() < 120; }
  bool isBlank() {
    const QImage picture = shown();
    return std::none_of(points().begin(), points().end(), [&](QPoint p) { return isRed(picture.pixelColor(p)); });
  }
  static int largestDifference(const QImage& a, const QImage& b) {
    int largest = 0;
    for (QPoint p : points()) {
      const QRgb x = a.pixel(p), y = b.pixel(p);
      for (int shift : {0, 8, 16, 24})
        largest = std::max(largest, std::abs(int(x >> shift & 255) - int(y >> shift & 255)));
    }
    return largest;
  }
  static const QList<QPoint>& points() {
    static const QList<QPoint> all = [] {
      QList<QPoint> all;
      for (int y = 0; y < kHeight; y += 2)
        for (int x = 0; x < kWidth; x += 2) all.append({x, y});
      return all;
    }();
    return all;
  }

  PresetName presetNameOfView(QuilloraView&) override { return preset; }
  int patternMode() override { return pattern; }
  bool viewShouldReceiveTouch(QuilloraView&, Touch&, const TouchEvent&) override { return ++touchesReceived; }
  void viewDidFinishStroke(QuilloraView&) override { ++strokesFinished; }
  void updateUndoRedoDisplay(bool) override { undoShown += Engine_CanUndo() ? '+' : '-'; }
  void viewIgnoreFingerTouch(QuilloraView&) override { ++fingersIgnored; }
  void viewDidPickColor(QuilloraView&, QColor color) override { picked = color; }
};
