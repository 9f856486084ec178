#pragma once
// A device of its own for a test or a photograph: scratch folder, window, clock stepped by hand.

#include <QTemporaryDir>
#include <random>

#include "kit/window/window.h"
#include "services/app.h"

class RecordedDesktop;

struct StageSetup {
  Idiom idiom = Idiom::Tablet;
  double scale = 1;    // software painting is quicker at 1
  QString home;        // empty: a scratch folder of its own; the same folder again is the next start of the device
  bool hints = false;  // otherwise they are all used up
  bool tall = false;   // a phone of 390 × 844 with safe areas, instead of 320 × 568
};

class Stage {
 public:
  explicit Stage(const StageSetup& setup = {});
  ~Stage();

  App& app() { return *app_; }
  Window& window() { return *window_; }
  View& root() { return window_->root(); }
  RecordedDesktop& desktop() { return *desktop_; }     // tests/support/recorded_desktop.h
  void set(const QString& key, const QString& value);  // a line of the settings file

  void step(double seconds);  // in frames of a sixtieth
  void settle();              // workers and requests too
  void wait(double seconds);  // workers keep up with the clock, as on a device

  // Fingers. None holds still while it taps, presses or pinches; a drag goes exactly where the test wants it. For all
  // that a hand does to a gesture see trembling_fingers.h.
  double slip = 1;  // points
  void tap(QPointF point);
  void tap(View& view);  // its middle
  // A control by its name or by the key of its title; "layer.lock#2" is the second of that name, from the top left.
  // Only what a finger could reach counts. Null when there is none; tap() and place() then throw.
  View* find(const QString& name);
  QPointF place(const QString& name);
  void tap(const char* name) { tap(place(name)); }
  void tap(const std::same_as<QString> auto& name) { tap(place(name)); }
  void press(QPointF point, double seconds);
  void drag(const QList<QPointF>& path, double seconds = 0.3);
  void down(QPointF point);  // a finger that stays until up()
  void move(QPointF point, double seconds = 0.3);
  void up();
  void pinch(QPointF centre, double fromDistance, double toDistance, double turn = 0, double seconds = 0.3);
  struct PenPoint {
    QPointF point;
    double force = 0.5, altitude = 0.9, azimuth = 0.8;
  };
  void pen(const QList<PenPoint>& path, double seconds = 0.3);

  QImage photo();
  void photo(const QString& file);

 private:
  std::unique_ptr<QTemporaryDir> scratch_;
  std::unique_ptr<App> app_;
  std::unique_ptr<Scope> scope_;
  Ref<Window> window_;
  RecordedDesktop* desktop_;
  QPointF slipped(QPointF point);

  QPointF finger_;
  std::minstd_rand random_;  // the same in each run
};
