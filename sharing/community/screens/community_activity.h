#pragma once
// The share sheet's way into the community.

#include "sharing/sheet/activity.h"

QuilloraActivity QuilloraCommunityActivity(const Share& share);
