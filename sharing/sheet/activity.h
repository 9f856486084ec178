#pragma once
// One thing that the share sheet can do. A new one is a function that gives this, and a line in share_sheet.cpp.

#include "sharing/sheet/export_share.h"

struct QuilloraActivity {
  using Finish = std::function<void(bool completed)>;  // exactly once; after a failure the user has been told
  QString type;                                        // after "com.morvane.quillora.activity."
  QString image, activityTitle;
  std::function<void(const Share&, Finish)> performActivity;
  bool isOffered = true;

  QString activityType() const { return "com.morvane.quillora.activity." + type; }
};
using Activities = std::vector<QuilloraActivity>;
