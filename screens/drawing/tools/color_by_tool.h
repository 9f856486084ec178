#pragma once
// While its preference is on, each tool keeps the colour that was chosen for it last, also over restarts. What comes
// with a drawing or a palette is no choice.

#include <QColor>
#include <optional>

#include "ui/common/preset_name.h"

class ColorByTool {
 public:
  // Answers the tool's own colour if another tool has been taken up, and that has one.
  [[nodiscard]] std::optional<QColor> take(const PresetName& preset);
  void choose(const QColor& color);  // by the user, for the tool in hand

 private:
  QString key() const;  // empty: the tool keeps none
  void remember() const;

  QString tool_;
  std::optional<QColor> chosen_;  // since it was taken up
};
