#pragma once
// What the gallery lets the user read.

#include <QString>

void say(const QString& title, const QString& text);  // an alert with nothing to decide
