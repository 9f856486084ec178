#pragma once
// What the gallery lets the user read.

#include <QString>
#include <functional>

void say(const QString& title, const QString& text);  // an alert with nothing to decide
void askToOpenTooLarge(std::function<void()> open);   // a drawing that needs more memory than there is
