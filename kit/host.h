#pragma once
// The one Qt widget. It shows the window's picture, scaled into whatever size it has with a calm border around it,
// and translates input: touches, pen with pressure and tilt, the mouse as one finger, with Ctrl as two fingers mirrored
// about the press point, with Shift as two side by side; the wheel, keys, input methods and dropped files.

#include <QOpenGLWidget>

#include "kit/window.h"

class Host : public QOpenGLWidget {
 public:
  explicit Host(Window& window);
  ~Host() override;

  std::function<void(const QStringList& paths)> onFilesDropped;
  std::function<bool()> onClose;                // answers whether the window may close now
  std::function<bool(const QKeyEvent&)> onKey;  // keys that no text field took

 protected:
  void initializeGL() override;
  void paintGL() override;
  bool event(QEvent* event) override;

 private:
  QTransform windowToWidget() const;
  struct State;
  std::unique_ptr<State> state_;
};
