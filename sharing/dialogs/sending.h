#pragma once
// One drawing goes to one destination that has been prepared (preparing.h). The user waits only while the picture is
// made; its upload waits in the queue. `Sent` runs exactly once; after false the user has been told, by the network's
// name, or has cancelled.

#include "sharing/sheet/export_share.h"

class SocialAccount;

using Sent = std::function<void(bool sent)>;

// Not over a stroke. A window that is closing stays until this has been read, though not much longer than for other
// work.
void tellNotSent(const QString& title, const QString& text);

// The flat picture, as a PNG file. Empty: it can't be made, and the user knows.
void withPictureOf(const Share& share, std::function<void(const QByteArray& png)> use);

void doShareOnTumblrImage(const QByteArray& png, Sent sent);
void doShareOnFlickrImage(const QByteArray& png, Sent sent);
void doShareOnCloudkitImage(const QByteArray& png, Sent sent);
void sendToAccount(SocialAccount& account, const QByteArray& png, const QString& message, Sent sent);
void sendToDropbox(const QByteArray& png, const QString& name, Sent sent);
QString madeWithQuillora();  // the text of a tweet

// With a file for each layer, if there is more than one.
void doShareOnDropboxImage(const Share& share, Sent sent);
void shareOnCloudImage(const Share& share, Sent sent);  // asks where
void shareOnPhotosImage(const Share& share, Sent sent);
