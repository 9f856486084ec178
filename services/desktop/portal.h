#pragma once

// Whether the desktop's portal, which opens file dialogs for programs, can be used. One that hangs, as that of another
// session of the same user may, is given up soon: the toolkit would wait for 25 seconds before there is a window.
bool portalAnswers();
