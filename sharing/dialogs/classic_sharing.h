#pragma once
// What the buttons of the classic sharing dialog do with one drawing, wherever it is shared from.

#include "sharing/dialogs/sending.h"

bool prefersClassicSharing();
void showSharingDialog(const Share& share, Sent done = {});  // `done` runs once: for an upload, when it has ended
