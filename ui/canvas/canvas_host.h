#pragma once
// What the canvas and the engine bridge ask of the screen around them, besides the canvas's delegate.

#include <QString>
#include <functional>

#include "services/base.h"

struct CanvasHost {
  virtual ~CanvasHost() = default;
  virtual QString currentPresetName() { return {}; }  // bare: "pen.01"
  virtual bool fillsByTap() { return true; }          // a "fill" preset fills; false while it draws a pattern

  // A veil while the application works. Both run the completion exactly once.
  virtual void pauseWithCompletion(std::function<void()> done) { done(); }
  virtual void resumeWithCompletion(std::function<void()> done) { done(); }

  virtual void updateUndoRedoDisplay(bool /*canRedo*/) {}
  virtual void showFeedback(const QString& /*title*/, const QString& /*icon*/) {}  // a notice for one second
  virtual void stylusDidChange() {}
};

Delegate<CanvasHost>& canvasHost();  // of the current record; set by the screen
