#include "ui/tools/brushes/tips_table.h"

TipsTable parseTips(const QByteArray& table) {
  TipsTable groups;
  QString current;
  for (const QString& row : QString::fromUtf8(table).split('\n')) {
    QStringList fields = row.split('\t');
    for (QString& field : fields) field.remove('\r');
    if (!fields[0].isEmpty()) groups[current = fields[0]] = {};
    if (current.isEmpty() || fields.size() < 2) continue;
    TipsGroup& group = groups[current];
    group.entries << fields[1];
    const QString mark = fields.value(2);
    if (mark == "2" || (mark == "1" && group.standard.isEmpty())) group.standard = fields[1];
  }
  return groups;
}

TipKind tipKind(const QString& entry) {
  static const QHash<QString, TipKind> special{{"empty", TipKind::Empty},
                                               {"separator", TipKind::Separator},
                                               {"settings", TipKind::Settings},
                                               {"help", TipKind::Help},
                                               {"multiply", TipKind::Multiply}};
  return special.value(entry, entry.startsWith("ruler.") ? TipKind::Ruler : TipKind::Preset);
}

double tipHeight(const QString& entry) {
  const TipKind kind = tipKind(entry);
  return kind == TipKind::Empty ? 34 : kind == TipKind::Separator ? 15 : 40;
}

int preselectedTip(const TipsGroup& group, const QVariant& stored) {
  const auto isChoice = [](const QString& entry) {
    return tipKind(entry) == TipKind::Preset || tipKind(entry) == TipKind::Ruler;
  };
  const QStringList& entries = group.entries;
  if (stored.isValid() && !entries.isEmpty()) {
    const qint64 index = stored.toLongLong();
    const int within = index >= 0 && index < entries.size() ? int(index) : 0;
    if (isChoice(entries[within])) return within;
  }
  if (entries.contains(group.standard)) return int(entries.indexOf(group.standard));
  return int(std::ranges::find_if(entries, isChoice) - entries.begin());
}

TipsLayout layoutTips(const QStringList& entries, bool showsPresets) {
  TipsLayout layout;
  double y = 0;
  for (const QString& entry : entries) {
    layout.tops << y;
    if (tipKind(entry) == TipKind::Empty) layout.emptyOffset = y;
    if (showsPresets || tipKind(entry) != TipKind::Preset) y += tipHeight(entry);
  }
  layout.height += y;
  return layout;
}
