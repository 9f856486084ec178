#pragma once
// One question about the cloud, with a picture and two answers.

#include "kit/controller.h"

class QuilloraICloudDialogViewController : public Controller {
 public:
  enum class Variant { Sync, Unsync, Share };
  using Action = std::function<void()>;  // may be empty; one of the two runs, before the dialog leaves
  // `folder`: the title of the only one that it is about.
  static void callVariant(Variant variant, Action confirm, Action cancel, const QString& folder = {});

  QuilloraICloudDialogViewController(Variant variant, Action confirm, Action cancel, QString folder = {});
  void loadView() override;
  void OnConfirm() { answer(completionHandlerConfirm_); }
  void OnCancel() { answer(completionHandlerCancel_); }
  void returnPressed() override { OnConfirm(); }
  void escapePressed() override { OnCancel(); }

 private:
  void answer(Action action);
  const Variant variant_;
  const QString folder_;
  const Action completionHandlerConfirm_, completionHandlerCancel_;
  bool answered_ = false;
};
