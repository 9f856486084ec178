#pragma once
// The one rule for trying again: five times in all, with growing pauses, and only while there is hope.

#include <functional>

#include "services/cloud/record.h"

using Completion = std::function<void(Failure)>;

enum class Retry {
  Always,
  UnlessAnswerLost,  // for a change that must not be made twice
};

// `attempt` calls what it is given once. `done` hears how the last attempt ended. Nothing runs for a dead owner.
void withRetries(Object* owner, std::function<void(Completion)> attempt, Completion done = {},
                 Retry retry = Retry::Always);
