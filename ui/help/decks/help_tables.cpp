#include "ui/help/decks/help_tables.h"

#include <QFile>

#include "services/app.h"
#include "services/plist.h"
#include "ui/help/maker_pages.h"

namespace help_tables {
namespace {
struct Tables {
  QVariantMap keys = readPlistFile(app().bundle.root() + "/help/keys.plist").toMap();
  Texts texts = textsAtPath(app().bundle.root() + "/help/strings.tsv");
};

// A phone prefers "help.phone.layers" to "help.layers": for the picture, and for each of the texts.
QStringList variantsOf(const QString& key) {
  if (!app().device.isPhone() || !key.startsWith("help.")) return {key};
  return {"help.phone." + key.section('.', 1), key};
}
}  // namespace

const QVariantMap& helpKeys() { return app().shared<Tables>().keys; }
const Texts& helpTexts() { return app().shared<Tables>().texts; }

Texts textsAtPath(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return {};
  Texts texts;
  for (QString line : QString::fromUtf8(file.readAll()).split('\n')) {
    QStringList fields = line.remove('\r').split('\t');
    if (fields.size() >= 2 && !fields[0].isEmpty() && !fields[1].isEmpty())
      texts[fields[0]] = fields[1].replace("\\n", "\n");
  }
  return texts;
}

bool shouldDisplayCardForDictionary(const QVariantMap& card) {
  const QStringList filters{"tollen", app().device.isPhone() ? "iphone" : "ipad"};
  for (const auto [name, value] : card.asKeyValueRange())
    if (filters.contains(name, Qt::CaseInsensitive) && !value.toBool()) return false;
  return true;
}

QStringList filteredKeyForType(const QString& type) {
  QStringList keys;
  for (const QVariant& card : helpKeys().value(type).toList())
    if (shouldDisplayCardForDictionary(card.toMap())) keys << card.toMap().value("card").toString();
  if (onlineHelpPage().isEmpty()) keys.removeAll(kMoreHelpCard);
  return keys;
}

Words wordsOfCard(const QString& card) {
  if (!helpTexts().contains(card)) return {};
  const auto text = [&](const char* ending) {
    for (const QString& key : variantsOf(card + ending))
      if (helpTexts().contains(key)) return tr(helpTexts().value(key));
    return QString();
  };
  return {text(""), text(".text"), text(".subtext")};
}

Image pictureOfCard(const QString& card) {
  QStringList paths{app().bundle.path(card + ".png")};
  for (const QString& key : variantsOf(card)) {
    const QString bare = app().bundle.root() + "/help/bg/" + key.section('.', 1);
    if (key.startsWith("help.")) paths << bare + ".png" << bare + ".jpg";
  }
  for (const QString& path : paths)
    if (QFile::exists(path)) return {QImage(path), 2};
  return {};
}

}  // namespace help_tables
