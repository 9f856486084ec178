#include "screens/gallery/info/card_table.h"

#include <QFile>

CardTable parseCardTable(const QString& text) {
  CardTable table;
  for (QString line : text.split('\n')) {
    const QStringList fields = line.remove('\r').split('\t');
    if (fields.size() < 2 || fields[0].isEmpty() || fields[1].isEmpty()) continue;
    const qsizetype dot = fields[0].lastIndexOf('.');
    const QString item = fields[0].left(dot), attribute = dot < 0 ? QString() : fields[0].mid(dot + 1);
    const QString value = QString(fields[1]).replace("\\n", "\n");
    if (item.endsWith(".cover")) {
      table.cover[attribute] = value;
      continue;
    }
    auto card = std::ranges::find_if(table.cards, [&](const Card& known) { return known["key"] == item; });
    if (card == table.cards.end()) card = table.cards.insert(table.cards.cend(), Card{{"key", item}});
    if (attribute != "key") card->insert(attribute, value);
  }
  return table;
}

CardTable loadTSV(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? parseCardTable(QString::fromUtf8(file.readAll())) : CardTable();
}

QColor colorOfCard(const Card& card) {
  const QStringList numbers = card["bgcolor"].split(',');
  if (numbers.size() != 3) return {};
  const auto component = [&](int i) { return std::clamp(numbers[i].toInt(), 0, 255); };
  return {component(0), component(1), component(2)};
}
