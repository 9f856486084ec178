#pragma once
// Saves the open drawing every three minutes, when nobody is drawing. Somebody who never pauses is waited for only so
// long: then the end of the next stroke will do.

#include <functional>

#include "services/base.h"

class Autosave : public Object {
 public:
  struct Answers {
    std::function<bool()> enabled;   // the user's preference
    std::function<bool()> busy;      // a stroke
    std::function<bool()> halfDone;  // not even the end of a stroke will do
    std::function<void()> save;      // and schedules the next one
  };
  explicit Autosave(Answers answers) : answers_(std::move(answers)) {}
  void schedule();  // leaves a save that waits alone: whatever one does meanwhile, it isn't put off
  void cancel();
  void strokeFinished();

 private:
  void tryToSave();
  void saveNow();
  Answers answers_;
  bool waits_ = false;
  int refusals_ = 0;
};
