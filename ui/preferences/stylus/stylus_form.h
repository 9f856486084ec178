#pragma once
// The rows of the stylus screen, one below the other. Each changes its preference at once and stores it.

#include "kit/controls/control.h"

class StylusForm : public View {
 public:
  static constexpr double kMargin = 20;
  enum class Pressure { Minimum, Maximum, Gamma };
  enum class Action { Finger, Eraser, Button1, Button2 };

  explicit StylusForm(double width) : View(QRectF(0, 0, width, 0)) {}
  Signal<> wasTuned;  // the switch for pressure or the finger's action was changed

  void addPressureSwitch();
  void addSlider(Pressure which);
  void addAction(Action which);
  // A caption, and at its right a button whose title is `value`.
  void addChoice(const QString& caption, std::function<QString()> value, std::function<void(View& button)> choose);
  void addLink(const QString& title, const QString& settingKey);  // only when that address is set
  void addNote(const QString& text);
  void addView(const Ref<View>& view, double height);
  void refresh();  // shows the values as they are now

 private:
  QRectF nextRow(double height);
  void keepShowing(std::function<void()> show);
  QList<std::function<void()>> shows_;
};
