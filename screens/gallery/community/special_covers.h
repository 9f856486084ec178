#pragma once
// What lies on and under the covers of the inspired folder and of the daily activities.

#include "document/store/store_covers.h"
#include "kit/view.h"

// Answers the captions under the cover; none for other kinds.
Ref<View> dressSpecialCover(View& cover, FolderCover::Kind kind);
