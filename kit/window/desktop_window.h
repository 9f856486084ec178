#pragma once
// The window on the desktop. The logical screen takes its shape, and fills it; only a shape that no screen has leaves a
// calm border. It translates input: touches; mouse and pen (see pointer.h); the wheel, with Shift sideways and with
// Ctrl for zooming; keys, input methods and dropped files.
//
// An OpenGL window rather than an OpenGL widget, because putting a widget together with its window costs as much as
// painting: 20 ms of processor time a frame instead of 7, measured without a GPU.

#include <QOpenGLWindow>

#include "kit/window/window.h"

class QInputEvent;
class QNativeGestureEvent;
class QTouchEvent;

class DesktopWindow : public QOpenGLWindow {
 public:
  // Settings of the window system that have to be there before the application object.
  static void prepare();

  explicit DesktopWindow(::Window& window);
  ~DesktopWindow() override;

  double framesASecond = 0;  // 0: as many as the screen shows
  std::function<void(const QStringList& paths)> onFilesDropped;
  std::function<bool()> onClose;                // answers whether the window may close now
  std::function<bool(const QKeyEvent&)> onKey;  // keys that no text field took

 protected:
  void initializeGL() override;
  void paintGL() override;
  bool event(QEvent* event) override;

 private:
  void requestFrame();
  void watchForFrames();
  void takeSize(QSize before);
  void tellKeyboardHeight();
  QRect place() const;              // of the window's picture, in the host's pixels
  QTransform windowToHost() const;  // points to the host's coordinates
  QPointF toWindow(QPointF position) const;
  bool mouse(const QMouseEvent& event);
  void hover(QPointF point);
  bool pen(const QTabletEvent& event);
  bool touches(const QTouchEvent& event);
  bool wheel(const QWheelEvent& event);
  bool touchpad(const QNativeGestureEvent& event);
  bool key(QKeyEvent& event);
  TextInput* fieldInUse() const;
  QVariant answer(Qt::InputMethodQuery query) const;
  double secondsOf(const QInputEvent& event);

  struct State;
  std::unique_ptr<State> state_;
};
