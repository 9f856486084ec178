#pragma once
// What the help has to say, as it lies in assets/help: keys.plist lists the cards of each deck, strings.tsv has their
// English words, and bg/ their pictures, which tools/help_pictures makes.

#include <QHash>
#include <QVariant>

#include "kit/paint/image.h"

namespace help_tables {

inline constexpr const char* kMoreHelpCard = "help.morehelp";  // only a button that leads to the online help
inline constexpr const char* kPastelCard = "help.pastel.new";  // its picture, of dark paper, fills it

using Texts = QHash<QString, QString>;
const QVariantMap& helpKeys();
const Texts& helpTexts();
Texts textsAtPath(const QString& path);  // lines of a key, a tab and a text

bool shouldDisplayCardForDictionary(const QVariantMap& card);  // in this edition, on this device
QStringList filteredKeyForType(const QString& type);           // the keys of its cards

struct Words {
  QString title, text, subtext;
};
Words wordsOfCard(const QString& card);  // in the user's language
Image pictureOfCard(const QString& card);

}  // namespace help_tables
