#pragma once
// For developers, and so in English only: tries blend modes and opacities on two layers. It only reports what is
// chosen.

#include "kit/controller.h"
#include "ui/tools/layers/layer_look.h"

class QuilloraDebugViewController;

struct QuilloraDebugViewControllerDelegate {
  enum class Layer { Background, Foreground };
  virtual ~QuilloraDebugViewControllerDelegate() = default;
  virtual void debugViewWillClose(QuilloraDebugViewController&) {}
  virtual void debugViewWillErase(QuilloraDebugViewController&) {}
  virtual void debugViewWillChangeOpacity(QuilloraDebugViewController&, double /*0 to 1*/) {}
  virtual void debugViewWillChangeLayer(QuilloraDebugViewController&, Layer) {}
  virtual void debugViewWillChangeBlendMode(QuilloraDebugViewController&, LayerBlend) {}
};

class QuilloraDebugViewController : public Controller {
 public:
  Delegate<QuilloraDebugViewControllerDelegate> delegate;

  void loadView() override;
  void escapePressed() override { delegate->debugViewWillClose(*this); }

 private:
  void addWheel(double x, const QStringList& titles, std::function<void(int row)> chosen);
};
