#include "engine/undo/undo_stack.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace engine {
namespace {

UndoStack::RecordId NextId() {
  static UndoStack::RecordId last = 0;  // the history belongs to the engine's thread
  return ++last;
}

std::string GroupName(const void* group) {
  char name[64];
  std::snprintf(name, sizeof name, "group#%p", group);
  return name;
}

}  // namespace

UndoStack::RecordId UndoStack::Push(const std::string& name, const std::function<UndoActions()>& capture) {
  UndoStack& stack = Innermost();
  stack.DropAll(stack.undone_);
  stack.JoinWaiting();
  while (stack.maximum_ >= 0 && std::cmp_greater_equal(stack.done_.size(), stack.maximum_) && !stack.done_.empty()) {
    auto oldest = std::move(stack.done_.front());
    stack.done_.erase(stack.done_.begin());
    stack.Drop(std::move(oldest));
  }
  auto record = std::make_unique<Record>(Record{NextId(), name, capture ? capture() : UndoActions{}, {}});
  const RecordId id = record->id;
  stack.Tell(Event::Stack, name);
  stack.done_.push_back(std::move(record));
  return id;
}

void UndoStack::Undo() {
  UndoStack& stack = Innermost();
  stack.Confirm();
  stack.TakeBackWaiting();
  if (stack.done_.empty()) return;
  auto record = std::move(stack.done_.back());
  stack.done_.pop_back();
  stack.UndoOne(*record);
  stack.undone_.push_back(std::move(record));
}

void UndoStack::Redo() {
  UndoStack& stack = Innermost();
  stack.TakeBackWaiting();
  if (stack.undone_.empty()) return;
  auto record = std::move(stack.undone_.back());
  stack.undone_.pop_back();
  stack.RedoOne(*record);
  stack.done_.push_back(std::move(record));
}

void UndoStack::UndoOne(Record& record) {
  for (auto follower = record.followers.rbegin(); follower != record.followers.rend(); ++follower) UndoOne(**follower);
  if (record.actions.undo) record.actions.undo();
  Tell(Event::Undo, record.name);
}

void UndoStack::RedoOne(Record& record) {
  if (record.actions.redo) record.actions.redo();
  Tell(Event::Redo, record.name);
  for (auto& follower : record.followers) RedoOne(*follower);
}

void UndoStack::OpenGroup() {
  UndoStack& stack = Innermost();
  stack.group_ = std::make_unique<UndoStack>(listener_);
}

void UndoStack::CloseGroup(Step step) {
  if (!group_) return;
  UndoStack* parent = this;
  while (parent->group_->group_) parent = parent->group_.get();
  const std::shared_ptr<UndoStack> group = std::move(parent->group_);
  group->DropAll(group->undone_);  // else redoing the group would bring back what was undone inside it
  group->JoinWaiting();
  if (group->done_.empty()) return;  // nothing happened: no step that undoes nothing
  const std::string name = GroupName(group.get());
  UndoActions actions{[group] {
                        while (group->CanUndo()) group->Undo();
                      },
                      [group] {
                        while (group->CanRedo()) group->Redo();
                      }};
  if (step == Step::Own) {
    parent->Push(name, [&] { return std::move(actions); });
    return;
  }
  parent->Tell(Event::Stack, name);
  parent->waiting_.push_back(std::make_unique<Record>(Record{NextId(), name, std::move(actions), {}, step}));
  if (parent->undone_.empty()) parent->JoinWaiting();
}

void UndoStack::JoinWaiting() {
  for (auto& record : std::exchange(waiting_, {})) {
    Records& place = done_.empty() || record->step == Step::Tentative ? done_ : done_.back()->followers;
    place.push_back(std::move(record));
  }
}

void UndoStack::TakeBackWaiting() {
  while (!waiting_.empty()) {
    auto record = std::move(waiting_.back());
    waiting_.pop_back();
    UndoOne(*record);
    Drop(std::move(record));
  }
}

bool UndoStack::HasTentative() const {
  return std::ranges::any_of(waiting_, [](const auto& record) { return record->step == Step::Tentative; });
}

void UndoStack::Confirm() {
  UndoStack& stack = Innermost();
  if (!stack.HasTentative()) return;
  stack.DropAll(stack.undone_);
  stack.JoinWaiting();
}

UndoStack::RecordId UndoStack::Last() const {
  const UndoStack& stack = Innermost();
  for (auto record = stack.waiting_.rbegin(); record != stack.waiting_.rend(); ++record)
    if ((*record)->step == Step::Tentative) return (*record)->id;
  return stack.done_.empty() ? 0 : stack.done_.back()->id;
}

void UndoStack::UndoForGood(RecordId id) {
  UndoStack& stack = Innermost();
  for (Records* records : {&stack.waiting_, &stack.done_}) {
    const auto found = std::ranges::find(*records, id, &Record::id);
    if (found == records->end()) continue;
    auto record = std::move(*found);
    records->erase(found);
    stack.UndoOne(*record);
    return stack.Drop(std::move(record));
  }
}

void UndoStack::Clear() {
  group_.reset();
  DropAll(waiting_);
  DropAll(done_);
  DropAll(undone_);
}

void UndoStack::Drop(std::unique_ptr<Record> record) {
  record->actions = {};
  Tell(Event::Unstack, record->name);
  DropAll(record->followers);
}

void UndoStack::DropAll(Records& records) {
  for (auto& record : std::exchange(records, {})) Drop(std::move(record));
}

}  // namespace engine
