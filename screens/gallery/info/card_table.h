#pragma once
// The table of an information folder: lines of "ITEM.ATTRIBUTE", a tab and a value. An item that ends in ".cover" is
// the cover; every other one is a card, in the order of their first lines.

#include <QColor>
#include <QList>
#include <QMap>
#include <QString>

using Card = QMap<QString, QString>;  // "key", "title", "text", "image", "bgcolor", and whatever else its lines name

struct CardTable {
  Card cover;
  QList<Card> cards;
};

CardTable parseCardTable(const QString& text);
CardTable loadTSV(const QString& path);  // empty if it can't be read
QColor colorOfCard(const Card& card);    // invalid without three numbers
