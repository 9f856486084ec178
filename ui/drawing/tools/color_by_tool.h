#pragma once
// While its preference is on, each tool keeps the colour that it had last, also over restarts.

#include <QColor>
#include <optional>

#include "ui/common/preset_name.h"

class ColorByTool {
 public:
  // Answers the tool's own colour if another tool has been taken up, and that has one.
  [[nodiscard]] std::optional<QColor> take(const PresetName& preset, const QColor& inUse);
  void remember(const QColor& color) const;  // for the tool in hand

 private:
  QString key() const;  // empty: the tool keeps none

  QString tool_;
};
