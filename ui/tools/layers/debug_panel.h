#pragma once
// For developers, and so in English only: tries blend modes and opacities on two layers. It only reports what is
// chosen, and no control opens it.

#include "kit/controller.h"
#include "ui/tools/layers/layer_look.h"

class QuilloraDebugViewController : public Controller {
 public:
  enum class Layer { Background, Foreground };
  struct Reports {
    std::function<void()> willClose, willErase;
    std::function<void(double)> willChangeOpacity;  // 0 to 1
    std::function<void(Layer)> willChangeLayer;
    std::function<void(LayerBlend)> willChangeBlendMode;
  };
  explicit QuilloraDebugViewController(Reports reports) : reports_(std::move(reports)) {}

  void loadView() override;
  void escapePressed() override { reports_.willClose(); }

 private:
  void addWheel(double x, const QStringList& titles, std::function<void(int row)> chosen);

  const Reports reports_;
};
