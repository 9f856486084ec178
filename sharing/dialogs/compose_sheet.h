#pragma once
// A post to Twitter or Facebook whose words the user can change first.

#include "sharing/dialogs/sending.h"

// Signs in if need be. Nothing is sent if the user cancels.
void composePost(SocialAccount& account, const QByteArray& png, const QString& initialText, Sent sent);
