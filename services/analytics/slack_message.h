#pragma once
// Posts log lines to the chat webhook of the setting logging/webhookURL; without one, nowhere. Main thread only.

#include <QString>

class SlackMessage {
 public:
  static SlackMessage& shared();

  bool shouldSend = true;
  void send(const QString& text, const QString& identifier) const;  // once; how it ended is only printed
};
