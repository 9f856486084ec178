#pragma once
// A card that invites to the community's hall of fame. Its link doesn't go straight to the browser: it asks for the
// information panel's community tab, which first explains what the community is.

inline constexpr const char* kShowCommunityTab = "showCommunityTab";  // a notification

bool showCommunityPromotion();  // false without the maker's site, or if the user wants no more such cards
