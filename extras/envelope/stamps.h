#pragma once
// The stamps of the envelope: a table of what each does when it is picked up, dropped and sent.

#include "sharing/dialogs/preparing.h"
#include "sharing/dialogs/sending.h"

struct StampRule {
  QString name, caption;                             // its picture is "share.stamp.NAME"
  std::function<bool()> isSetUp;                     // tells the user if it isn't; none: always
  std::function<void(const Share&, Ready)> prepare;  // false sends it home; none: there is nothing to ask
  std::function<void(const Share&, const QByteArray& png, Sent)> send;
  QuilloraSharing* sharer = nullptr;  // without its sign-in the stamp doesn't stay in the envelope
  bool isConfirmed = true;            // false: nobody tells us whether it ever leaves
};

QList<StampRule> stampRules();

// `done` runs when the picture has been made and handed on; `posted` later, and only if all that can be known has
// arrived.
void postWithStamps(const QList<StampRule>& stamps, const Share& share, std::function<void()> done,
                    std::function<void()> posted);
