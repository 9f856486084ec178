#pragma once
// Long work, and what the user sees of it.

#include <QString>
#include <optional>

#include "services/base.h"

class QuilloraAlertView;

// An alert with a spinner and at first no button, until it is ended. The application doesn't end before that, unless
// the user cancels.
class Waiting {
 public:
  explicit Waiting(const QString& title = {}, const QString& text = {});  // no title: "Processing..."
  // The user is asked for something afterwards. Who has closed the window can't answer: that cancels it.
  static Waiting beforeQuestion();
  void offerCancel(std::function<void()> cancel) const;  // once it takes long. It has to be ended all the same
  void end() const;

 private:
  Ref<QuilloraAlertView> alert_;
  int task_;
  bool endsWithWindow_ = false;
};

// Runs the job on a worker, ends the waiting, tells the user of an error, and answers whether there was none.
void workBehind(const Waiting& waiting, std::function<std::optional<Error>()> job, std::function<void(bool)> done);

// A toast, for what leaves no other trace.
void showDone(const QString& icon, const QString& title, const QString& subtext = {});
void tellError(const Error& error);  // but not that the user has cancelled
void tellError(const QString& title, const QString& text, std::function<void()> whenRead = {});
