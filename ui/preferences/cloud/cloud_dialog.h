#pragma once
// One question about the cloud, with a picture and two answers.

#include "kit/controller.h"

class QuilloraICloudDialogViewController : public Controller {
 public:
  enum class Variant { Sync, Unsync, Share };
  using Action = std::function<void()>;  // may be empty; one of the two runs, before the dialog leaves
  static void callVariant(Variant variant, Action confirm, Action cancel);

  QuilloraICloudDialogViewController(Variant variant, Action confirm, Action cancel);
  void loadView() override;
  void returnPressed() override { answer(confirm_); }
  void escapePressed() override { answer(cancel_); }

 private:
  void answer(Action action);
  const Variant variant_;
  const Action confirm_, cancel_;
  bool answered_ = false;
};
