#include "screens/drawing/tools/color_by_tool.h"

#include "services/app.h"
#include "services/info_settings.h"
#include "ui/common/tools.h"

QString ColorByTool::key() const {
  const bool keeps = QuilloraInfoSettings::shared().enableColorByTool && !tool_.isEmpty() && toolOf(tool_).inks;
  return keeps ? "QuilloraColorByTool." + tool_ : QString();
}

std::optional<QColor> ColorByTool::take(const PresetName& preset) {
  if (preset.family() == tool_) return {};
  remember();  // the preference may have been switched on since that was chosen
  chosen_.reset();
  // At the start the colour comes from the drawing.
  const bool first = std::exchange(tool_, preset.family()).isEmpty();
  if (first || key().isEmpty()) return {};
  const QColor own(app().defaults.stringForKey(key()));
  return own.isValid() ? std::optional(own) : std::nullopt;
}

void ColorByTool::choose(const QColor& color) {
  chosen_ = color;
  remember();
}

void ColorByTool::remember() const {
  if (chosen_ && !key().isEmpty()) app().defaults.set(key(), chosen_->name());
}
