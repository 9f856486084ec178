#pragma once
// The share sheet: what is shared, a well for each of the desktop's ways, and a row for each activity of ours.

#include "sharing/sheet/activity.h"

// Once, when the activity has ended. No type: the sheet was closed without a choice.
using ShareCompletion = std::function<void(const QString& activityType, bool completed)>;

void showShareSheet(const Share& share, ShareCompletion done = {});
void cancelShareSheet();  // if one is open
