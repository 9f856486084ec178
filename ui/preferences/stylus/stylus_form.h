#pragma once
// The rows of the stylus screen, one below the other.

#include "kit/controls/widgets.h"

class StylusForm : public View {
 public:
  static constexpr double kMargin = 20;
  enum class Pressure { Minimum, Maximum, Gamma };

  explicit StylusForm(double width) : View(QRectF(0, 0, width, 0)) {}

  void addPressureSwitch(std::function<void(bool on)> enable);
  void addSlider(Pressure which, std::function<void(const Slider&)> store);  // told whenever the slider is set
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
