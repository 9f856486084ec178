#pragma once
// What the application has to say: alerts about documents.

#include "document/drawing_host.h"

class QuilloraAlertView;

class Messages {
 public:
  void tell(const Message& message);

  // While the application is out of sight or closing nobody reads alerts: they are kept.
  void tellUnread();
  QString takeLastUnread();  // for the question whether to close, which says it in their place

 private:
  Weak<QuilloraAlertView> told_;
  QString toldText_;
  std::vector<Message> unread_;
};
