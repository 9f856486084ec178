#include <gtest/gtest.h>

#include <QKeyEvent>

#include "kit/overlay.h"
#include "tests/support/stage.h"
#include "ui/common/geometry.h"
#include "ui/common/widgets/badge_view.h"
#include "ui/common/widgets/dialog.h"
#include "ui/common/widgets/dialog_views.h"
#include "ui/common/widgets/html_view.h"
#include "ui/common/widgets/small_views.h"
#include "ui/common/widgets/svg_view.h"

namespace {

struct DialogTest : testing::Test, Object, QuilloraDialogViewControllerDelegate {
  using Dialog = QuilloraDialogViewController;
  Stage stage;
  QStringList heard;
  Ref<Dialog> dialog;

  void show(DialogStyle style) {
    dialog = make<Dialog>("Title", "Text", style);
    dialog->delegate = this;
    dialog->addButtonWithImage({}, "Plain", 1);
    dialog->addSwitchButtonWithImage({}, "Switch", 2, false);
    dialog->addTextFieldWithText("", "First", {}, 3);
    dialog->addTextFieldWithText("b", "Second", {}, 4);
    dialog->displayAnimatedAboveView(stage.root());
    stage.step(0.5);
  }
  void tap(int tag) {
    stage.tap(*dialog->view().viewWithTag(tag));
    stage.step(0.5);
  }
  void type(int key, const QString& text = {}) {
    QKeyEvent event(QEvent::KeyPress, key, {}, text);
    stage.window().textInput()->textEvent(event);
  }

  void dialogCancelledByUser(Dialog&) override { heard << "cancel"; }
  void dialogAcceptedByUser(Dialog&) override { heard << "ok"; }
  void dialogDidSelect(Dialog&, qint64 tag) override { heard << QString("+%1").arg(tag); }
  void dialogDidUnselect(Dialog&, qint64 tag) override { heard << QString("-%1").arg(tag); }
  void dialogDidEditTextField(Dialog&, qint64 tag, const QString& text) override {
    heard << QString("%1:%2").arg(tag).arg(text);
  }
};

TEST_F(DialogTest, ReportsWithTheCallersTags) {
  show(DialogStyle::Light);
  dialog->setCancelText("Later");
  dialog->setOKText("Send");
  EXPECT_TRUE(stage.find("Later"));
  const View& panel = *dialog->view().subviews()[1];
  const QPointF resting = panel.center();
  for (int row : {1, 2, 2, 3}) tap(row * 16);
  for (int i = 0; i < 40; ++i) type(Qt::Key_A, "a");
  EXPECT_EQ(panel.center(), resting) << "there is no keyboard on the screen";
  stage.window().setKeyboardHeight(400);
  EXPECT_NEAR(panel.frame().bottom(), stage.root().height() - 400, 1);
  type(Qt::Key_Return);
  stage.window().setKeyboardHeight(0);
  stage.step(0.5);
  stage.tap("Send");
  stage.step(0.5);
  EXPECT_EQ(heard, QStringList({"+1", "+2", "-2", "3:" + QString(37, 'a'), "4:b", "ok"}));
  EXPECT_EQ(panel.center(), resting);
}

TEST_F(DialogTest, EachStyleHasItsAnswers) {
  const std::pair<DialogStyle, const char*> cases[] = {{DialogStyle::Dark, "cancel ok cancel ok"},
                                                       {DialogStyle::LightOk, "ok ok ok ok"},
                                                       {DialogStyle::DarkCancel, "cancel cancel cancel"},
                                                       {DialogStyle::LightNoButtons, "cancel cancel cancel"}};
  for (const auto& [style, answers] : cases) {
    heard.clear();
    show(style);
    tap(DialogCancel);  // where it is, or would be
    tap(DialogOk);
    heard.removeIf([](const QString& word) { return word.contains(':'); });
    cancelTopOverlay();
    confirmTopOverlay();
    if (style != DialogStyle::LightNoButtons) {
      EXPECT_EQ(heard.join(' ').toStdString(), answers);
    } else {
      EXPECT_FALSE(heard.contains("ok"));
    }
    dialog->hideAnimatedWithCompletion();
    stage.step(0.5);
    EXPECT_FALSE(isScreenCovered());
  }
}

TEST(HtmlView, LoadsNothing) {
  Stage stage;
  const QString secret = stage.app().files.temporary + "/secret.png";
  QImage red(40, 40, QImage::Format_RGB32);
  red.fill(Qt::red);
  ASSERT_TRUE(red.save(secret));
  auto view = make<HtmlView>(QRectF(0, 0, 100, 100));
  view->loadHTMLString("<img width=40 height=40 src=\"" + secret + "\">");
  EXPECT_EQ(view->snapshotImage(1).pixels.pixelColor(20, 20).alpha(), 0);
}

TEST(Svg, DrawsOnlyItsPathsInTheirColours) {
  Stage stage;
  const SvgPaths svg = parseSvg(R"(<svg viewBox="0 0 500 500"><rect width="400" height="400"/>
      <path d="M100 100h40v20h-40z" fill="#FF0000"/>
      <g><path d="M160 100h40v20h-40z" fill="none" stroke="#0000FF" stroke-width="4"/></g></svg>)");
  EXPECT_EQ(svg.bounds(), QRectF(99.5, 99.5, 101, 21));
  for (const QColor& tint : {QColor(), QColor(Qt::green)}) {
    const QRectF into(0, 0, 100, 20);
    const QImage picture = drawImage(into.size(), 1, [&](QPainter& p) {
                             svg.draw(p, {100, 100, 100, 20}, into, tint);
                           }).pixels;
    EXPECT_EQ(picture.pixelColor(20, 10), tint.isValid() ? tint : Qt::red);
    EXPECT_EQ(picture.pixelColor(80, 10), tint.isValid() ? tint : Qt::transparent);
    EXPECT_EQ(picture.pixelColor(59, 10), Qt::blue);
  }
  EXPECT_TRUE(UISVGView::imageFromSVGFile("missing.svg", {1024, 256}).isNull());
}

TEST(Svg, ABitmapIsMirroredByItsName) {
  Stage stage;
  const auto plain = make<UISVGView>("Bell_20.png"), mirrored = make<UISVGView>("Bell_20~sym.png");
  ASSERT_FALSE(plain->image().isNull());
  EXPECT_EQ(mirrored->image().pixels, plain->image().pixels.mirrored(true, false));
  const auto given = make<UISVGView>(plain->image());
  EXPECT_EQ(given->frame(), QRectF({}, plain->image().size()));
  EXPECT_EQ(given->snapshotImage(1).pixels, plain->snapshotImage(1).pixels);
}

TEST(Svg, AFilesPictureFitsTheSizeByItsLongerSide) {
  Stage stage;
  const std::pair<QSizeF, QSize> cases[] = {{{200, 100}, {1024, 512}}, {{100, 200}, {128, 256}}};
  for (const auto& [box, pixels] : cases) {
    // An outline of one point lies half outside the path.
    QFile file(stage.app().files.temporary + "/sticker.svg");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QString(R"(<svg><path d="M0 0h%1v%2h-%1z" fill="#FF0000"/></svg>)")
                   .arg(box.width() - 1)
                   .arg(box.height() - 1)
                   .toUtf8());
    file.close();
    stage.app().bundle = Bundle(stage.app().files.temporary);
    EXPECT_EQ(UISVGView::imageFromSVGFile("sticker.svg", {1024, 256}).pixels.size(), pixels);
  }
}

TEST(Badge, GrowsToTheLeftAndRingsOnce) {
  Stage stage;
  int taps = 0, rung = 0;
  const auto badge = QuilloraBadgeView::actionBadgeViewWithText("1", [&] { ++taps; });
  badge->setFrame(badge->frame().translated(200, 10));
  stage.root().addSubview(badge);
  badge->setText("Something new", false);
  EXPECT_EQ(badge->frame().right(), 223);
  EXPECT_GT(badge->width(), 70);
  stage.tap(*badge);
  EXPECT_EQ(taps, 1);

  QuilloraBadgeView::bellBadgeViewWithHandler({})->animateWithCompletion([&] { ++rung; });
  stage.step(0.9);
  EXPECT_EQ(rung, 0);
  stage.step(0.5);
  EXPECT_EQ(rung, 1);
}

TEST(SmallViews, TabsTellWhenTheirUnderlineHasToFollow) {
  struct Gallery : Object, UIStackViewWithLayoutParent {
    int told = 0;
    void updateUnderlinePosition() override { ++told; }
  };
  Stage stage;
  const auto gallery = make<Gallery>();
  const auto tabs = make<UIStackViewWithLayout>();
  tabs->parent = gallery.get();
  tabs->setFrame({0, 0, 100, 40});
  tabs->layoutIfNeeded();
  EXPECT_EQ(gallery->told, 1);
}

TEST(SmallViews, ALabelKeepsItsTextFromItsEdges) {
  Stage stage;
  const auto label = make<QuilloraLabel>();
  label->setText("█");
  const QSizeF bare = label->sizeThatFits({200, 200});
  label->setInsets({30, 5, 10, 5});
  const QSizeF size = label->sizeThatFits({200, 200});
  EXPECT_EQ(size, bare + QSizeF(40, 10));
  label->setFrame({{}, size});
  const QImage picture = label->snapshotImage(1).pixels;
  EXPECT_EQ(picture.pixelColor(25, picture.height() / 2).alpha(), 0);
  EXPECT_GT(picture.pixelColor(33, picture.height() / 2).alpha(), 200);
}

TEST(SmallViews, AListScrollsFromItsButtonsWhileItTakesTouches) {
  Stage stage;
  const auto list = make<QuilloraScrollView>(QRectF(0, 0, 200, 200));
  const auto button = make<Button>(QRectF(0, 0, 200, 600));
  int presses = 0;
  button->on(Control::UpInside, button.get(), "press", [&] { ++presses; });
  list->addSubview(button);
  list->setContentSize({200, 600});
  stage.root().addSubview(list);
  stage.drag({{100, 150}, {100, 50}}, 1);
  EXPECT_GT(list->contentOffset().y(), 50);
  EXPECT_EQ(presses, 0);
}

TEST(SmallViews, LetThroughWhatIsNotTheirs) {
  Stage stage;
  const auto behind = make<View>(QRectF(0, 0, 100, 100));
  const auto effect = make<QuilloraMaskedVisualEffectView>(behind->frame());
  const auto front = make<QuilloraUIView>(behind->frame());
  behind->setBackgroundColor(Qt::black);
  effect->setUserInteractionEnabled(false);
  effect->contentView().addSubview(make<View>(QRectF(0, 0, 50, 100)));
  front->addSubview(make<View>(QRectF(0, 0, 10, 10)));
  for (const Ref<View>& view : QList<Ref<View>>{behind, effect, front}) stage.root().addSubview(view);
  EXPECT_EQ(stage.root().hitTest({50, 50}), behind.get());
  EXPECT_EQ(stage.root().hitTest({5, 5}), front->subviews()[0].get());
  EXPECT_GT(stage.photo().pixelColor(20, 50).red(), 100);
  EXPECT_EQ(stage.photo().pixelColor(80, 50), Qt::black);
}

}  // namespace
