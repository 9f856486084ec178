#pragma once
// What the envelope tells the user.

class View;

void showSharingHelpIfNeeded(View& envelope);  // once a launch, and in three launches at most
void showPostedMark();                         // for a moment, over whatever is on the screen by then
