#pragma once
// Ways to the maker of this installation: pages and mail. Every address is a setting, and empty as shipped.

#include "ui/help/maker_pages.h"

// Each opens its page, and does nothing while its setting is empty.
void ourWebsite();
void facebook();
void instagram();
void whatsNew();
void toolsInfo();
void rateThisApp();
void openURLOf(const QString& identifier);  // "faq", "terms" or "policy"

QUrl localizedURLToCommunity();  // below "maker/site"; empty while that isn't set

// Quillora's own pages in the store; empty while "store/site" or "store/app_id" isn't set.
QUrl storePage();
QUrl reviewPage();

void sendMailToSupport();
void writeUs();
void tellAFriend();
