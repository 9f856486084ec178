#pragma once
// What the application has to say: questions of documents, progress, and notices that leave by themselves.

#include "document/host.h"
#include "kit/view.h"

class Alert;

class Messages {
 public:
  void tell(const Message& message);
  void showProgress(const QString& text, int done, int total);

  // While the application is left nobody reads alerts. The last one is kept for the question whether to close.
  QString lastUnread() const { return lastUnread_; }
  void forgetUnread() { lastUnread_.clear(); }

 private:
  Ref<Alert> progress_;
  Weak<Alert> told_;
  QString toldText_;
  QString lastUnread_;
};

// A notice that leaves by itself.
void showFeedbackOver(View& over, const QString& title, const QString& icon);
