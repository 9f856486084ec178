#pragma once

#include <functional>

// A card with the languages of the interface. `didChange` runs when the user has chosen one, and it is in use.
void showLanguageDialog(std::function<void()> didChange);
