#include "screens/gallery/info/info_button.h"

#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/common/look.h"

TEST(InfoButton, ItsPictureFollowsItsTitleHoweverOftenItIsLaidOut) {
  Stage stage;
  const auto button = make<QuilloraFileManagerInfoButton>(QRectF(0, 0, 160, 44));
  button->setTitle(QString("Information"));
  button->setImage(imageNamed("fm.bt.info"));
  for (int pass = 0; pass < 3; ++pass) button->layoutSubviews();
  EXPECT_EQ(button->imageView().frame().right(), 160);
  EXPECT_GE(button->titleLabel().frame().left(), 0);
  EXPECT_LE(button->titleLabel().frame().right(), button->imageView().frame().left());
}
