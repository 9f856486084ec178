#pragma once
// The one window of the window system. It shows the picture, scaled into whatever size it has with a calm border around
// it, and translates input: touches, pen with pressure and tilt, the mouse as one finger, with Ctrl as two fingers
// mirrored about the press point, with Shift as two side by side; the wheel, with Ctrl for zooming, keys, input methods
// and dropped files.

#include <QOpenGLWindow>

#include "kit/window.h"

class QInputEvent;
class QInputMethodQueryEvent;
class QNativeGestureEvent;

// Not a widget: those are composed a second time, which costs a frame on machines without a GPU.
class Host : public QOpenGLWindow {
 public:
  // Settings of the window system that have to be there before the application object.
  static void prepare();

  explicit Host(::Window& window);
  ~Host() override;

  std::function<void(const QStringList& paths)> onFilesDropped;
  std::function<bool()> onClose;                // answers whether the window may close now
  std::function<bool(const QKeyEvent&)> onKey;  // keys that no text field took

 protected:
  void initializeGL() override;
  void paintGL() override;
  bool event(QEvent* event) override;

 private:
  QRect place() const;              // of the picture, in this window's pixels
  QTransform pointsToHere() const;  // points to this window's coordinates
  QPointF toWindow(QPointF position) const;
  bool mouse(const QMouseEvent& event);
  bool pen(const QTabletEvent& event);
  bool touches(const QTouchEvent& event);
  bool wheel(const QWheelEvent& event);
  bool touchpad(const QNativeGestureEvent& event);
  bool key(QKeyEvent& event);
  void answerInputMethod(QInputMethodQueryEvent& event) const;
  double secondsOf(const QInputEvent& event);

  struct State;
  std::unique_ptr<State> state_;
};
