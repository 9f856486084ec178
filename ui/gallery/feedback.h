#pragma once
// What the gallery lets the user hear and read.

#include <QString>

void playAudio(const char* sound, const char* extension);  // while sounds are on
void say(const QString& title, const QString& text);       // an alert with nothing to decide
