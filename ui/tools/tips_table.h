#pragma once
// Which presets a tool offers, in which order: read from one table, tool key - entry - default mark, tab-separated.

#include <QHash>
#include <QStringList>

struct TipsGroup {
  QStringList entries;
  QString standard;  // the entry a tool starts with
};
using TipsTable = QHash<QString, TipsGroup>;

TipsTable parseTips(const QByteArray& table);

// An entry is a preset's file, a ruler's name or one of the special slots.
enum class TipKind { Preset, Ruler, Empty, Separator, Settings, Help, Multiply };
TipKind tipKind(const QString& entry);
double tipHeight(const QString& entry);  // points

struct TipsLayout {
  QList<double> tops;      // of every entry
  double height = 7;       // of the whole box
  double emptyOffset = 0;  // where the dock's own button shows through
};
TipsLayout layoutTips(const QStringList& entries);
