#pragma once
// The share sheet's way into the community.

#include "kit/paint/image.h"
#include "sharing/sheet/activity.h"

QuilloraActivity QuilloraCommunityActivity(const Share& share);
Image activitySettingsImage(const QuilloraActivity& activity);  // its picture on a small tile, for a list of switches
