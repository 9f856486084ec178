#pragma once
// The mixing panel: the drawing colour lies between two others. The right one comes from the main colour bar, the left
// one from a bar of the panel's own. A tap on either opens its bar, a long press edits it.

#include "ui/tools/colors/color_box.h"
#include "ui/tools/colors/mix_color_view.h"

class QuilloraMixColorViewController : public Controller, public DrawingPimmSettingsUpdater {
 public:
  static constexpr QSizeF kSize{300, 50};
  struct Actions {
    std::function<void(const QColor&)> mixed;
    std::function<void()> toggleMainBar;
  };
  QuilloraMixColorViewController(Ref<QuilloraColorBoxViewController> mainBar, const QColor& inUse, Actions actions);

  QuilloraMixColorView& mixColorView() { return *mixColorView_; }
  void moveTo(int position);  // and reports the mix
  QColor colorForPicker() const;
  bool isEditingOwnColor() const { return ownBar_->colorPicker(); }
  void takeForOwnColor(const QColor& picked);  // from the paper
  void showErasing(bool erasing) { ownBar_->showErasing(erasing); }
  void removeFromScreen();

  void loadView() override;

 private:
  // What its own bar reports
  void updateColorWithIndex(int, const ColorComponents& color, const ColorComponents&, const ColorComponents*) override;
  void colorWasUpdatedByUser() override { moveTo(0); }

  void toggleOwnBar();
  void edit(int which);
  void takeColorsOfDrawing();

  Ref<QuilloraColorBoxViewController> mainBar_, ownBar_ = make<QuilloraAuxColorBoxViewController>();
  Ref<QuilloraMixColorView> mixColorView_;
  Actions actions_;
};
