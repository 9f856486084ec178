#pragma once
// Ways to the maker of this installation: pages and mail. Every address is a setting, and empty as shipped.

#include "ui/help/maker_pages.h"

// Below "maker/site"; empty while that isn't set.
QUrl whatsNewPage();
QUrl toolsPage();
QUrl localizedURLToCommunity();

// Quillora's own pages in the store; empty while "store/site" or "store/app_id" isn't set.
QUrl storePage();
QUrl reviewPage();

void openURLOf(const QString& identifier);  // "faq", "terms" or "policy"
void sendMailToSupport();
void writeUs();
void tellAFriend();
