#pragma once
// Which presets a tool offers, in which order: read from one table, tool key - entry - default mark, tab-separated.

#include <QHash>
#include <QStringList>
#include <QVariant>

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

// The place of the entry that a tool is taken up with. `stored`: the one that it had last, or nothing.
int preselectedTip(const TipsGroup& group, const QVariant& stored);

struct TipsLayout {
  QList<double> tops;      // of every entry
  double height = 7;       // of the whole box
  double emptyOffset = 0;  // where the dock's own button shows through
};
TipsLayout layoutTips(const QStringList& entries, bool showsPresets = true);
