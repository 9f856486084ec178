#include "kit/localize.h"

#include "kit/animate.h"
#include "kit/controls/fields.h"
#include "kit/controls/navigation_bar.h"
#include "kit/controls/text_view.h"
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

// By its items, not by its subviews: it shows only the last item, and makes its buttons anew.
void localizeBar(NavigationBar& bar) {
  QList<NavigationItem> items = bar.items();
  for (NavigationItem& item : items) {
    if (item.titleView) localizeViewHierarchy(*item.titleView);
    for (QString* text : {&item.title, &item.prompt, &item.backTitle}) *text = tr(*text);
    for (QList<BarButton>* buttons : {&item.leftButtons, &item.rightButtons})
      for (BarButton& button : *buttons) {
        button.title = tr(button.title);
        if (button.customView) localizeViewHierarchy(*button.customView);
      }
  }
  bar.setItems(items);
}

}  // namespace

void localizeViewHierarchy(View& root) {
  if (auto* bar = dynamic_cast<NavigationBar*>(&root)) return localizeBar(*bar);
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
  } else if (auto* textView = dynamic_cast<TextView*>(&root)) {
    if (!textView->text().isEmpty()) textView->setText(tr(textView->text()));
    if (!textView->placeholder().isEmpty()) textView->setPlaceholder(tr(textView->placeholder()));
  }
}

void redrawInNewLanguage(View& root) {
  root.setNeedsDisplay();
  for (const Ref<View>& view : root.subviews()) redrawInNewLanguage(*view);
}
