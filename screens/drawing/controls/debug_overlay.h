#pragma once
// Brings out the developers' panel over the drawing, and does to its layers what is chosen there.

#include "ui/tools/layers/debug_panel.h"

class DebugOverlay : public Object, public QuilloraDebugViewControllerDelegate {
 public:
  explicit DebugOverlay(View& host) : host_(host) {}
  void toggle();

 private:
  int layer() const;
  void debugViewWillClose(QuilloraDebugViewController&) override { toggle(); }
  void debugViewWillErase(QuilloraDebugViewController&) override;
  void debugViewWillChangeOpacity(QuilloraDebugViewController&, double opacity) override;
  void debugViewWillChangeLayer(QuilloraDebugViewController&, Layer layer) override { chosen_ = layer; }
  void debugViewWillChangeBlendMode(QuilloraDebugViewController&, LayerBlend blend) override;

  View& host_;
  Ref<QuilloraDebugViewController> panel_;
  Layer chosen_ = Layer::Background;
};
