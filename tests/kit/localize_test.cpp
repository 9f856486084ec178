#include <gtest/gtest.h>

#include "kit/controller.h"
#include "kit/controls/fields.h"
#include "kit/controls/navigation_bar.h"
#include "kit/controls/text_view.h"
#include "tests/support/stage.h"

namespace {

struct Page : Controller {
  QString word;
  Ref<Label> label = make<Label>();
  Ref<Button> button = make<Button>();
  Ref<TextField> field = make<TextField>();
  Ref<TextView> text = make<TextView>();
  Ref<NavigationBar> bar;
  explicit Page(const QString& word) : word(word) {}
  void loadView() override {
    bar = make<NavigationBar>(QRectF(0, 0, 320, 52), NavigationItem{.title = word});
    label->setText(word), button->setTitle(word), field->setText(word), text->setText(word);
    setView(make<View>());
    for (const Ref<View>& part : QList<Ref<View>>{label, button, field, text, bar}) view().addSubview(part);
  }
};

TEST(Localize, WhatPeopleWriteIsNeverTranslatedWhereverItIsShown) {
  Stage stage;
  stage.app().bundle.setLanguage("fr");
  ASSERT_NE(tr("Ink"), "Ink");
  const auto page = make<Page>("Ink");
  page->view();
  for (const QString& shown : {page->label->text().plain(), page->button->titleForState(Control::Normal).plain(),
                               page->field->text(), page->text->text(), page->bar->items()[0].title})
    EXPECT_EQ(shown, "Ink");
  EXPECT_LT(page->label->look().minimumScale, 1) << "a longer text may come";
}

}  // namespace
