#pragma once

// Gives the current app the user's settings file, desktop and keyring. None of them is touched before its first use.
// Only the application calls this: tests and tools stay inside their own folders.
void useSystemServices();
