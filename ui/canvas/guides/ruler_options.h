#pragma once
// The small bar at the lower edge that goes with a guide. Its button steps through the places where paint may go; for
// symmetry and for the grid it stands for a panel instead.

#include "ui/canvas/guides/ruler_view_controller.h"
#include "ui/common/button.h"

class QuilloraRulerOptionsViewController : public Controller {
 public:
  static constexpr double kHeight = 50, kLeftOfCentre = 20, kGap = 8;
  explicit QuilloraRulerOptionsViewController(QuilloraView& canvas);

  // Without a guide it is the bar of the canvas's direction lock.
  void setRulerViewController(Ref<QuilloraRulerViewController> controller);
  void selectOption();

  void showInView(View& host);  // the first time, with its label
  void showAnimated(bool animated);
  void hideAnimated(bool animated);
  void setTextVisible(bool visible, bool animated);

  void showSymmetryOptionsAnimated(bool animated);
  void showGridOptionsAnimated(bool animated);
  bool rulerOptionsVisible() const { return panel_ != nullptr; }
  void hideRulerOptionsAnimated(bool animated);

  void loadView() override;

 private:
  using Type = QuilloraRulerViewController::Type;
  Type type() const { return rulerViewController_ ? rulerViewController_->type() : Type::Grid; }
  void tapped();
  void setupOptions();
  void layOut(bool animated);
  void explainModes();  // once
  void open(const Ref<View>& panel, bool animated);

  QuilloraView& canvas_;
  Ref<QuilloraRulerViewController> rulerViewController_;
  QList<DrawOption> modes_;
  int modeIndex_ = 0;
  Ref<DrawingPimmButton> optionButton_ = make<DrawingPimmButton>();
  Ref<Label> label_ = make<Label>();
  Ref<View> panel_;
  bool shown_ = false, textVisible_ = true, explained_ = false;
};
