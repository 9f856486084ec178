#pragma once
// The guide in use, if any: lays it on the canvas with its two bars, and takes all of it away again.

#include "screens/drawing/guides/guide_strip.h"
#include "ui/canvas/guides/ruler_options.h"

class Guides : public Object {
 public:
  // `bars` holds the bars and their panels. `changed` is told the name of the guide, or nothing when it is put away.
  Guides(QuilloraView& canvas, View& bars, std::function<void(const QString&)> changed);

  void loadRuler(const QString& name);  // the one in use is put away by its name, too
  void removeRuler();
  bool isPanelOpen() const { return options_->rulerOptionsVisible() || strip_->isShapePickerOpen(); }
  void closePanels();
  bool isRulerShown() const { return rulers_->ruler(); }  // "grid" and "magic" are modes of the canvas
  QuilloraRulerViewController& rulerViewController() { return *rulers_; }

 private:
  void showOptions();
  void showHelp();

  QuilloraView& canvas_;
  View& bars_;
  std::function<void(const QString&)> changed_;
  Ref<QuilloraRulerViewController> rulers_;
  Ref<QuilloraRulerOptionsViewController> options_;
  Ref<GuideStrip> strip_;
  QString name_;
};
