#pragma once
// Root of the view tree. All input comes through it, whether from the host or from a test.

#include "kit/touch.h"

class Window : public Object {
 public:
  Window();  // as large as the device's screen, and the key window of the current record
  ~Window() override;

  View& root() { return *root_; }
  Ref<Controller> rootViewController() const { return rootViewController_; }
  void setRootViewController(Ref<Controller> controller);
  bool userInteractionEnabled() const { return userInteractionEnabled_; }
  void setUserInteractionEnabled(bool enabled) { userInteractionEnabled_ = enabled; }

  // The one painter pass: for the window, a snapshot and a test picture. Lays out what needs it.
  void paint(QPainter& painter, QSize pixels);
  QImage picture(double scale = 0);  // the whole window; 0: the device's scale

  // `id` tells fingers apart. Several touches that changed together are one event.
  struct Input {
    int id;
    Phase phase;
    QPointF point;
    TouchFacts facts;
  };
  void touch(const QList<Input>& changes);
  void touch(int id, Phase phase, QPointF point, const TouchFacts& facts = {}) { touch({{id, phase, point, facts}}); }
  void wheel(QPointF point, QPointF delta);  // to the scroll view below

  Signal<> needsDisplay;  // something changed; the host paints soon
  Signal<> inputArrived;  // before a touch is delivered

 private:
  friend class View;
  friend class Gesture;
  Ref<View> root_;
  Ref<Controller> rootViewController_;
  bool userInteractionEnabled_ = true;
  std::shared_ptr<class Touching> touching_;
};

Window* keyWindow();
