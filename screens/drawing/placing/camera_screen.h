#pragma once
// What the camera sees, and a button that takes it. Presented over everything.

#include "kit/controller.h"
#include "kit/controls/control.h"

class CameraScreen : public Controller {
 public:
  struct Actions {
    std::function<void(const QImage&)> took;
    std::function<void()> failed;  // there is nothing to see
  };
  explicit CameraScreen(Actions actions) : actions_(std::move(actions)) {}

  void loadView() override;
  void returnPressed() override { take(); }

 protected:
  void onViewDidAppear() override;
  void onViewWillDisappear() override;

 private:
  void show(const QImage& picture);
  void take();

  Actions actions_;
  Ref<ImageView> finder_;
  QImage picture_;
};
