#pragma once
// The paper under the drawing: its texture and colour. For a new drawing the choice is only kept, and the store sends
// it when it makes the drawing; on a drawing that exists it takes effect with OK, as one undo step.

#include "kit/scroll.h"
#include "ui/tools/color_picker.h"

class DrawingPimmButton;
class PaperCard;

class QuilloraPaperPickerViewController : public Controller,
                                          public ScrollDelegate,
                                          public QuilloraColorPickerViewControllerDelegate {
 public:
  void setDefault();                    // the stored paper becomes the current one
  void storeState(bool forNewDrawing);  // before the sheet is shown; Cancel goes back to it
  void prepareAnimationToOpen();
  void animateToOpen();

  void ok();
  void cancel();
  bool isPickingColor() const { return picker_ != nullptr; }
  void pickColor();  // over the drawing, which follows every change

  void loadView() override;

 protected:
  void onViewWillAppear() override { setCurrent(); }

 private:
  struct State {
    QString name;
    std::array<float, 4> color;
    bool operator==(const State&) const = default;
  };
  static State current();
  static void restore(const State& state);

  void confirm(std::function<void()> then);
  void layDown(const State& before);
  Ref<ScrollView> addRow(const QString& title, double y, double width);
  void changeGrainIndex(int index);
  void changeColor(int kind);
  void setCurrent();
  void scrollToMarker(ScrollView& row, const View& marker, bool animated);
  void page(int direction);
  void showArrows();
  void sendPaper(bool record);
  void loadTextures();
  void scrollViewWillBeginDragging(ScrollView&) override;
  void scrollViewDidEndDragging(ScrollView&, bool willGlide) override {
    if (!willGlide) showArrows();
  }
  void scrollViewDidEndDecelerating(ScrollView&) override { showArrows(); }
  void scrollViewDidEndScrollingAnimation(ScrollView&) override { showArrows(); }

  void colorPickerUpdatedWithColor(QuilloraColorPickerViewController&, const QColor&, bool stack) override;
  void colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor&) override;
  void colorPickerWillDismiss(QuilloraColorPickerViewController&) override;
  void removePicker();

  std::optional<State> saved_;
  bool forNewDrawing_ = false, colorSent_ = false;
  Ref<ScrollView> grains_, colors_;
  QList<Ref<PaperCard>> grainCards_, colorCards_;
  Ref<View> grainBookmark_, colorBookmark_;
  QList<Ref<View>> fadingViews_;
  Ref<DrawingPimmButton> leftButton_, rightButton_;
  Ref<QuilloraColorPickerViewController> picker_;
};
