#pragma once
// The fonts that a text can be written in. assets/fonts/fonts.tsv tells their files.

#include <array>

struct FontEntry {
  const char *fontName, *fontTitle;
};

inline constexpr std::array<FontEntry, 22> kFontList{{
    {"AmaticSC-Regular", "AMATIC"},
    {"WaitingfortheSunrise", "The Sunrise"},
    {"ReenieBeanie", "Reenie Beanie"},
    {"HomemadeApple", "Homemade"},
    {"Tollenbell", "Tollenbell"},
    {"CoveredByYourGrace", "Your Grace"},
    {"WalterTurncoat", "Turncoat"},
    {"AveriaSansLibre-Bold", "Averia"},
    {"ChelseaMarket-Regular", "Chelsea"},
    {"Yesteryear-Regular", "Yesteryear"},
    {"MrsSheppards-Regular", "Mrs Sheppards"},
    {"PermanentMarker", "Marker"},
    {"Raleway-Light", "Raleway Light"},
    {"Parisienne-Regular", "Parisienne"},
    {"Merriweather-Light", "Merriweather"},
    {"Comfortaa-Regular", "Comfortaa"},
    {"Arvo", "Arvo Regular"},
    {"Raleway-Bold", "Raleway Bold"},
    {"Oswald-Regular", "Oswald Book"},
    {"Pacifico", "Pacifico"},
    {"Arvo-Bold", "Arvo Bold"},
    {"PlayfairDisplay-Black", "Playfair Black"},
}};
