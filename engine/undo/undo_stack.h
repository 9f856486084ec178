#pragma once
// The history of a drawing: named records that can be undone and redone, and groups that count as one.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace engine {

// What a record does. Whatever the two functions capture lives as long as the record.
struct UndoActions {
  std::function<void()> undo;
  std::function<void()> redo;  // may be empty: the record then only moves back
};

class UndoStack {
 public:
  enum class Event { Stack, Undo, Redo, Unstack };
  using Listener = std::function<void(Event, const std::string& name)>;
  using RecordId = std::uint64_t;

  explicit UndoStack(Listener listener = {}, int maximum = -1) : listener_(std::move(listener)), maximum_(maximum) {}
  ~UndoStack() { Clear(); }
  UndoStack(const UndoStack&) = delete;
  UndoStack& operator=(const UndoStack&) = delete;

  // Drops what could be redone, then runs `capture`, which keeps what the record will need and may perform the
  // operation itself. All of this happens in the innermost open group.
  RecordId Push(const std::string& name, const std::function<UndoActions()>& capture);

  void Undo();
  void Redo();
  bool CanUndo() const { return Last() != 0; }
  bool CanRedo() const { return !Innermost().undone_.empty(); }

  void OpenGroup();
  // The group becomes one record. What happens by itself, like drying, is no step of its own: it belongs to the step
  // before it. Nor does it cost the user what can be redone: then it waits, is taken back by the next undo or redo, and
  // joins the history with the next push.
  // A tentative step may turn out to be none, like pixels that are lifted and put back. It waits in the same way, until
  // it is confirmed or undone for good.
  enum class Step { Own, OfLast, Tentative };
  void CloseGroup(Step step = Step::Own);

  // The record that Undo() would take, 0 when there is none.
  RecordId Last() const;
  // Undoes the record and drops it, so that it can't be redone; what could be redone before still can. Steps that came
  // after it stay, so they must not build on what it has changed.
  void UndoForGood(RecordId id);
  void Confirm();  // the tentative step, when there is one

  void Clear();

 private:
  struct Record;
  using Records = std::vector<std::unique_ptr<Record>>;
  struct Record {
    RecordId id;
    std::string name;
    UndoActions actions;
    Records followers;  // undone before it, redone after it
    Step step = Step::Own;
  };

  UndoStack& Innermost() { return group_ ? group_->Innermost() : *this; }
  const UndoStack& Innermost() const { return group_ ? group_->Innermost() : *this; }
  void Tell(Event event, const std::string& name) const {
    if (listener_) listener_(event, name);
  }
  void Drop(std::unique_ptr<Record> record);
  void DropAll(Records& records);
  void UndoOne(Record& record);
  void RedoOne(Record& record);
  bool HasTentative() const;
  void JoinWaiting();
  void TakeBackWaiting();

  Listener listener_;
  int maximum_;  // records, -1 for any number
  Records done_, undone_, waiting_;
  std::unique_ptr<UndoStack> group_;
};

// Everything pushed while one of these lives becomes a single record.
class UndoGroup {
 public:
  explicit UndoGroup(UndoStack& stack, UndoStack::Step step = UndoStack::Step::Own) : stack_(stack), step_(step) {
    stack_.OpenGroup();
  }
  ~UndoGroup() { stack_.CloseGroup(step_); }
  UndoGroup(const UndoGroup&) = delete;
  UndoGroup& operator=(const UndoGroup&) = delete;

 private:
  UndoStack& stack_;
  UndoStack::Step step_;
};

}  // namespace engine
