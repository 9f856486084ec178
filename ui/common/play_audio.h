#pragma once

// Plays a sound of the interface once, unless the user has switched them off.
void playAudio(const char* sound, const char* extension);
