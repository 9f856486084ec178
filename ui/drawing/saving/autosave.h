#pragma once
// Saves the open drawing three minutes after the last save, when nobody is drawing. Somebody who never pauses is waited
// for only so long: then the end of the next stroke will do.

#include <functional>

#include "services/base.h"

class Autosave : public Object {
 public:
  struct Answers {
    std::function<bool()> enabled;  // the user's preference
    std::function<bool()> busy;     // a stroke, a sticker, a save, the store at work
    std::function<bool()> blocked;  // something covers the canvas, maybe for a moment only: later, then
    std::function<void()> save;
  };
  explicit Autosave(Answers answers) : answers_(std::move(answers)) {}
  void schedule();
  void cancel();
  void strokeFinished();

 private:
  void tryToSave();
  Answers answers_;
  int refusals_ = 0;
};
