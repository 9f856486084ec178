#pragma once
// Filler text for trying a layout, from the service of the setting placeholder/address.
// The answer comes in a later turn; it is none when no service is set, or when that fails.

#include <QString>
#include <functional>
#include <optional>

using TextAnswer = std::function<void(std::optional<QString>)>;

void ipsum(int paragraphs, TextAnswer answer);
inline void lorem(int paragraphs, TextAnswer answer) { ipsum(paragraphs, std::move(answer)); }
void loremWords(int count, TextAnswer answer);  // ten at most
