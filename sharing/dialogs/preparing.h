#pragma once
// What is settled before a drawing is sent to a network: the settings, the connection, the sign-in, and the user's
// words, which wait in the user defaults. Each `Ready` runs exactly once; after false the user has cancelled or has
// been told why not.

#include "sharing/upload/sharer.h"

using Ready = std::function<void(bool ready)>;

inline constexpr const char *kTumblrBlogKey = "QuilloraSharingTumblrBlog",
                            *kTumblrCaptionKey = "QuilloraSharingTumblrCaption",
                            *kFlickrTitleKey = "QuilloraSharingFlickrTitle";

// The three tell the user when the answer is no.
bool checkSetUp(const QuilloraSharing& sharer);
bool checkMailProgram();
bool networkIsReachable();

void signIn(QuilloraSharing& sharer, Ready ready);  // if that is needed

void prepareTumblr(Ready ready);  // the blog and the caption
void prepareFlickr(Ready ready);  // the title
void prepareDropbox(Ready ready);

void resetTumblrInfos();  // another account or blog can be chosen
