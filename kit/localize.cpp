#include "kit/localize.h"

#include "kit/animate.h"
#include "kit/controls/fields.h"
#include "services/app.h"

namespace {

constexpr double kLeastScale = 0.6;

// With the style of its beginning.
StyledText localized(const StyledText& text) {
  QString key;
  for (const TextRun& run : text.runs) key += run.text;
  const QString local = tr(key);
  if (key == local) return text;
  StyledText result = text;
  result.runs.resize(1);
  result.runs[0].text = local;
  return result;
}

void fit(Label& label) {
  TextLook look = label.look();
  look.minimumScale = std::min(look.minimumScale, kLeastScale);
  label.setLook(look);
}

}  // namespace

void localizeViewHierarchy(View& root) {
  for (const Ref<View>& view : root.subviews()) localizeViewHierarchy(*view);
  NoAnimation none;
  if (auto* label = dynamic_cast<Label*>(&root)) {
    fit(*label);
    label->setText(localized(label->text()));
  } else if (auto* button = dynamic_cast<Button*>(&root)) {
    if (const StyledText title = button->titleForState(Control::Normal); !title.isEmpty())
      button->setTitle(localized(title));
  } else if (auto* field = dynamic_cast<TextField*>(&root)) {
    if (!field->text().isEmpty()) field->setText(tr(field->text()));
    if (!field->placeholder().isEmpty()) field->setPlaceholder(tr(field->placeholder()));
  }
}
