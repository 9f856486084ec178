#pragma once
#include <QString>

// What a window manager sends when the user clicks on the button that closes a window.
void clickOnClose(const QString& title);
