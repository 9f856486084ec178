#pragma once
// The pipette: a ring that follows the finger over the canvas and is filled with the colour under it.

#include "kit/controller.h"
#include "kit/controls/control.h"
#include "ui/common/color_components.h"

class QuilloraPipetteViewController;

struct QuilloraPipetteViewControllerDelegate {
  virtual ~QuilloraPipetteViewControllerDelegate() = default;
  virtual void pipetteColorHasBeenSet(const QColor&) {}
  virtual void pipetteDidCancel(QuilloraPipetteViewController&) {}
  virtual void pipetteDidDismiss(QuilloraPipetteViewController&, const ColorComponents&) {}  // zeros: none was taken
};

// Who shows the pipette, moves it and takes its colour.
struct QuilloraPipetteViewManager {
  virtual ~QuilloraPipetteViewManager() = default;
  virtual bool isPipetteViewControllerNeedToBePush() const { return false; }
  virtual bool isPipetteViewControllerNeedToBePop() const { return true; }
  virtual void pushPipetteViewControllerWithDelegate(Delegate<QuilloraPipetteViewControllerDelegate>) {}
  virtual void popPipetteViewController() {}
  virtual void pipetteDidDismiss(QuilloraPipetteViewController&, const ColorComponents&) {}
};

class QuilloraPipetteView : public View {
 public:
  QuilloraPipetteView();
  void setColor(const QColor& color) { colorVariableImageView_->setTintColor(color); }
  void setAnchor(QPointF point) { fromAnchor_ = bounds().center() - point; }  // its place under the finger
  void setPosition(QPointF finger) { setCenter(finger + fromAnchor_); }       // in the superview

 private:
  QPointF fromAnchor_;
  Ref<ImageView> colorVariableImageView_;
};

class QuilloraPipetteViewController : public Controller {
 public:
  Delegate<QuilloraPipetteViewControllerDelegate> delegate;
  Delegate<QuilloraPipetteViewManager> manager;

  void updatePosition(QPointF point, const QColor& color);
  void cancel();  // before it is removed: the colour under it isn't wanted
  void loadView() override;

 protected:
  void onViewWillDisappear() override;

 private:
  Ref<QuilloraPipetteView> ring_ = make<QuilloraPipetteView>();
  ColorComponents currentColorComponents_{};
};
