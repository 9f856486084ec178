#pragma once

#include "services/app.h"

// A page of the information panel stands beside the menu on a tablet, and fills the screen of a phone.
inline double infoPageWidth() { return app().device.isPhone() ? app().device.screen.width() : 320; }
