// A text that floats over the drawing, while it is typed.

#include <gtest/gtest.h>

#include <QKeyEvent>

#include "tests/support/stage.h"
#include "ui/canvas/import/pieces.h"

namespace {

TEST(TextPiece, ALongLineStaysOnTheScreenWhileItIsTyped) {
  struct {
    const char* where;
    StageSetup screen;
    double x, turn;
  } cases[] = {{"in the middle", {}, 512, 0},
               {"near a side", {}, 100, 0},
               {"upright", {}, 512, 90},
               {"on a phone", {.idiom = Idiom::Phone}, 160, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.where);
    Stage stage(c.screen);
    auto text = make<TextPiece>("Arvo-Bold", 48);
    stage.root().addSubview(text);
    text->setCenter({c.x, 250});
    text->setTransform(QTransform().rotate(c.turn));
    text->edit();
    const auto type = [&](int key, const QString& letters) {
      QKeyEvent event(QEvent::KeyPress, key, {}, letters);
      text->textEvent(event);
    };
    for (int i = 0; i < 60; ++i) {
      type(Qt::Key_M, "m");
      const QRectF box = text->textQuery(Qt::ImCursorRectangle).toRectF();
      ASSERT_TRUE(stage.root().bounds().adjusted(-1, -1, 1, 1).contains(box.center())) << i;
    }
    EXPECT_LT(text->fontSize(), 48);
    for (int i = 0; i < 59; ++i) type(Qt::Key_Backspace, {});
    EXPECT_EQ(text->fontSize(), 48);
  }
}

}  // namespace
