#include "kit/localize.h"

#include <gtest/gtest.h>

#include "kit/controls/fields.h"
#include "tests/support/stage.h"

namespace {

TEST(Localize, TranslatesKeysAndLeavesOtherWords) {
  Stage stage;
  stage.app().bundle.setLanguage("fr");
  auto root = make<View>(QRectF(0, 0, 300, 300)), inner = make<View>();
  root->addSubview(inner);
  auto label = make<Label>(), mine = make<Label>(), empty = make<Label>();
  auto button = make<Button>();
  auto field = make<TextField>();
  label->setText("Layers");
  StyledText styled("My ");
  styled.runs.append({"cat", {}, QColor(Qt::red)});
  mine->setText(styled);
  StyledText cancel("Can");
  cancel.runs[0].color = Qt::blue;
  cancel.runs.append({"cel"});
  button->setTitle(cancel);
  field->setPlaceholder("Title");
  for (const Ref<View>& view : QList<Ref<View>>{label, mine, empty, button, field}) inner->addSubview(view);

  localizeViewHierarchy(*root);
  EXPECT_EQ(label->text().plain(), "Calques");
  EXPECT_EQ(mine->text().runs.size(), 2);
  EXPECT_TRUE(empty->text().isEmpty());
  EXPECT_LT(empty->look().minimumScale, 1) << "a longer text may come";
  ASSERT_EQ(button->titleForState(Control::Normal).runs.size(), 1);
  EXPECT_EQ(button->titleForState(Control::Normal).runs[0].text, "Annuler");
  EXPECT_EQ(button->titleForState(Control::Normal).runs[0].color, QColor(Qt::blue));
  EXPECT_EQ(field->placeholder(), "Titre");
}

}  // namespace
