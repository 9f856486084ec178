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
  void OnConfirm() { answer(completionHandlerConfirm_); }
  void OnCancel() { answer(completionHandlerCancel_); }
  void returnPressed() override { OnConfirm(); }
  void escapePressed() override { OnCancel(); }

 private:
  void answer(Action action);
  const Variant variant_;
  const Action completionHandlerConfirm_, completionHandlerCancel_;
  bool answered_ = false;
};
