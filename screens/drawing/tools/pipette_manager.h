#pragma once
// While the pipette is out, the next touch on the canvas doesn't paint: it moves the pipette, and its colour is taken
// when it lifts.

#include "ui/tools/colors/pipette.h"

class QuilloraView;

class PipetteManager : public Object, public QuilloraPipetteViewManager {
 public:
  struct Answers {
    std::function<void(bool shown)> shownChanged;
    std::function<void(const QColor&)> picked;
  };
  PipetteManager(QuilloraView& canvas, Answers answers) : canvas_(canvas), answers_(std::move(answers)) {}

  bool isPipetteViewControllerNeedToBePush() const override { return !pipette_; }
  bool isPipetteViewControllerNeedToBePop() const override { return pipette_ != nullptr; }
  void pushPipetteViewControllerWithDelegate(Delegate<QuilloraPipetteViewControllerDelegate> delegate) override;
  void popPipetteViewController() override;
  void cancel();  // puts it away, and the colour stays as it is
  void pipetteDidDismiss(QuilloraPipetteViewController&, const ColorComponents& color) override;

 private:
  class Glass;
  void follow(const Touch& touch);

  QuilloraView& canvas_;
  Answers answers_;
  Ref<QuilloraPipetteViewController> pipette_;
  Ref<View> glass_;
  QImage drawing_;  // read when the finger comes down
};
