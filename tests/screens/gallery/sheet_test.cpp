#include <gtest/gtest.h>

#include "document/drawing/current_paper.h"
#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/drawings/page_image.h"
#include "screens/gallery/drawings/sheet_rules.h"
#include "screens/gallery/open_folder.h"
#include "tests/support/stage.h"

TEST(Sheet, FewDrawingsStandInTheMiddle) {
  struct Case {
    FolderKind kind;
    int elements;
    QList<QPointF> firstCentres;
  };
  const Case cases[] = {{FolderKind::User, 1, {{512, 384}}},
                        {FolderKind::User, 2, {{175.5, 384}, {510.5, 384}}},
                        {FolderKind::Trash, 3, {{175.5, 251}, {175.5, 516}}},
                        {FolderKind::ColoringBook, 5, {{512, 384}, {847, 384}}}};
  for (const Case& c : cases) {
    const QSizeF screen(1024, 768);
    const auto layout =
        layoutInLanes(QList<QSizeF>(c.elements, screen), sheetParameters(c.kind, c.elements, screen), screen);
    for (int i = 0; i < c.firstCentres.size(); ++i)
      EXPECT_LT((layout.frames[i].center() - c.firstCentres[i]).manhattanLength(), 1.5) << c.elements << ", " << i;
  }
}

TEST(Sheet, ALargerScreenShowsMoreDrawingsOfTheSameSize) {
  struct Case {
    QSizeF screen;
    int lanes, wholeInLane;
  };
  for (const Case& c :
       {Case{{1024, 768}, 2, 2}, Case{{1365, 768}, 2, 3}, Case{{1835, 768}, 2, 5}, Case{{1024, 1638}, 5, 2}}) {
    const auto layout =
        layoutInLanes(QList<QSizeF>(60, {4, 3}), sheetParameters(FolderKind::User, 60, c.screen), c.screen);
    const QRectF room(0, 64, c.screen.width() - kCoverStrip, c.screen.height() - 128);  // between the buttons
    EXPECT_EQ(std::ranges::count_if(layout.frames, [&](const QRectF& frame) { return room.contains(frame); }),
              c.lanes * c.wholeInLane)
        << c.screen.width() << " x " << c.screen.height();
    EXPECT_EQ(layout.frames[0].size(), QSizeF(307, 230));
  }
}

TEST(Sheet, EachKindOfFolderAllowsItsOwn) {
  using enum Handling;
  struct Case {
    const char* what;
    FolderKind kind;
    int element;
    bool ticking;
    QList<Handling> allowed;
  };
  const Case cases[] = {{"the tile", FolderKind::User, 0, false, {Tap}},
                        {"the tile isn't ticked", FolderKind::User, 0, true, {}},
                        {"a drawing", FolderKind::User, 1, false, {Tap, Pinch, Drag, Copy, Turn}},
                        {"a drawing is only ticked", FolderKind::User, 1, true, {Tap, Press}},
                        {"the Trash has no tile", FolderKind::Trash, 0, true, {Tap, Press}},
                        {"nothing opens there", FolderKind::Trash, 0, false, {Drag, Turn}},
                        {"a page only opens", FolderKind::ColoringBook, 0, false, {Tap, Pinch}}};
  for (const Case& c : cases)
    for (Handling handling : {Tap, Press, Pinch, Drag, Copy, Turn})
      EXPECT_EQ(allowsHandling(c.kind, c.element, handling, c.ticking), c.allowed.contains(handling))
          << c.what << ", " << int(handling);
}

TEST(Sheet, TheToolbarOffersWhatTheFolderAllows) {
  using Bar = QuilloraDeskToolbarController;
  struct Case {
    FolderKind kind;
    int elements, targets, actions;
  };
  for (const Case& c : {Case{FolderKind::User, 1, 2, Bar::Import | Bar::Help},
                        {FolderKind::User, 2, 0, Bar::Delete | Bar::Share | Bar::Import | Bar::Help},
                        {FolderKind::User, 2, 1, Bar::Delete | Bar::Move | Bar::Share | Bar::Import | Bar::Help},
                        {FolderKind::Inspired, 0, 1, Bar::Import | Bar::Help},
                        {FolderKind::Trash, 1, 1, Bar::Delete | Bar::Move},
                        {FolderKind::ColoringBook, 5, 1, Bar::Share},
                        {FolderKind::Activities, 5, 1, 0}})
    EXPECT_EQ(multiSelectionActionsForFilesInFolder(c.kind, c.elements, c.targets), c.actions)
        << int(c.kind) << ", " << c.elements;
}

TEST(Sheet, TheNewPageFollowsTheDefaultPaper) {
  Stage stage;
  auto choose = [](const QString& name, float red) { CurrentPaper::storeDefaults({name, {red, 1, 1, 1}}); };
  choose("", 0.5f);
  const QImage plain = newImage().pixels;
  EXPECT_EQ(plain.size(), CurrentPaper::defaultPaperSize().toSize());
  EXPECT_NEAR(plain.pixelColor(9, 9).red(), 128, 1);
  choose("", 0.500001f);
  EXPECT_EQ(newImage().pixels.cacheKey(), plain.cacheKey()) << "it is drawn once";
  choose("no such paper.png", 0.5f);
  EXPECT_EQ(newImage().pixels, plain);

  choose("watercolor2.paper.png", 0.5f);
  const QImage rough = newImage().pixels;
  EXPECT_NE(rough, plain);
  choose("paper.fat.png", 0.5f);
  EXPECT_EQ(newImage().pixels, rough) << "its older name";
}
