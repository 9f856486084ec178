#include "document/drawing/color_palettes.h"
#include "engine/engine.h"
#include "tests/app/application_stage.h"
#include "ui/common/geometry.h"
#include "ui/tools/colors/color_hue_selector.h"
#include "ui/tools/colors/color_palette_cell.h"

struct ColorsOnScreen : ApplicationStage {
  static inline const QPointF kColorButton{27, 688}, kEraseColor{999, 743}, kGallery = kLayout.gallery.center(),
                                                                            kBesideCard{300, 300};
  static inline const QPointF kLayers = kLayout.layers.center(), kHideAll = kLayout.hideAll.center();

  using ApplicationStage::tap;
  void tap(QPointF point) { tap(point.x(), point.y()); }
  void press(QPointF point) {
    stage->press(point, 0.9);
    wait(0.6);
  }
  void tapButton(const QString& title) {  // the topmost
    auto buttons = viewsWithKindOfClass<Button>(stage->root());
    buttons.removeIf([&](Button* button) { return button->titleForState(Control::Normal).plain() != title; });
    ASSERT_FALSE(buttons.isEmpty()) << qPrintable(title);
    stage->tap(*buttons.last());
    wait(0.6);
  }

  ColorPalettes& palettes() { return ColorPalettes::shared(); }
  Colors current() { return palettes().currentColors(); }
  QColor inUse() { return roundedColor(opaqueColor(screen().color())); }
  bool isPickerOpen() { return viewWithKindOfClass<QuilloraColorPickerHueSelector>(stage->root()); }
  TableView* table() { return viewWithKindOfClass<TableView>(stage->root()); }

  // In a bar that is lower than the screen.
  QPointF placeOfColor(int index) { return {999, 718 - 40 * (current().size() - index - 0.5)}; }
  void choose(int index) {
    tap(kColorButton);
    tap(placeOfColor(index));
  }
  void openPalettes() {
    tap(kColorButton);
    tap(999, std::max(20.0, placeOfColor(-2).y()));
    ASSERT_TRUE(table());
  }
  void tapRow(int row) {
    ASSERT_TRUE(table());
    table()->scrollRowToMiddle({0, row}, false);
    table()->layoutIfNeeded();
    stage->tap(*table()->cellForRow({0, row}));
    wait(0.6);
  }
  void giveDrawing(const Colors& colors) {
    QuilloraDocument::currentDocument()->state.colors = colors;
    announceCurrentColors(this);
  }
};

TEST_F(ColorsOnScreen, TheChosenColourComesBackWithItsDrawingThoughNothingWasPaintedWithIt) {
  start();
  paint({{300, 300}, {500, 400}});
  restart();
  choose(2);
  const QColor chosen = inUse();
  ASSERT_EQ(chosen, current()[2]);
  restart();
  EXPECT_EQ(inUse(), chosen);

  choose(5);
  store()->newFile();
  wait(1);
  EXPECT_EQ(inUse(), current()[5]) << "a new drawing goes on with it";
  choose(7);
  store()->loadAtPath({}, 0);
  wait(1);
  EXPECT_EQ(inUse(), current()[5]);
}

TEST_F(ColorsOnScreen, PalettesAreTriedSavedLoadedAndDeleted) {
  start();
  const Colors own{QColor(200, 30, 30), QColor(30, 30, 200), QColor(40, 40, 40)};
  const size_t count = palettes().colors().size();
  giveDrawing(own);
  choose(1);
  openPalettes();
  photo("palettes");
  tapRow(2);
  EXPECT_EQ(current(), palettes().colorsAtIndex(1));
  EXPECT_TRUE(current().contains(inUse()));
  photo("a palette is tried");
  tapRow(0);
  EXPECT_EQ(current(), own);
  EXPECT_EQ(inUse(), own[1]) << "as before the others were tried";

  tapButton("Save");
  EXPECT_EQ(palettes().colorsAtIndex(0), own);
  EXPECT_EQ(table()->selectedRow(), (TableRow{0, 1}));
  photo("saved");
  tapRow(0);
  tapButton("Save");
  EXPECT_EQ(palettes().colors().size(), count + 1) << "not twice";
  tapButton("New");
  EXPECT_EQ(current(), ColorPalettes::blackAndWhiteColors());
  photo("new");

  tapRow(int(count) + 1);
  tapButton("Delete");
  tapButton("Delete");  // of the question
  EXPECT_EQ(current(), ColorPalettes::blackAndWhiteColors());
  EXPECT_EQ(table()->selectedRow(), (TableRow{0, 0}));
  tapRow(1);
  tapButton("Load");
  tapRow(0);  // the selected one closes the screen
  EXPECT_FALSE(table());

  restart();
  EXPECT_EQ(current(), own);
  EXPECT_EQ(palettes().colors().size(), count);
  EXPECT_EQ(palettes().colorsAtIndex(0), own);
}

TEST_F(ColorsOnScreen, MixedColoursAreReplacedOnlyWhenTheUserSaysSo) {
  start();
  const Colors mixed{QColor(200, 30, 30), QColor(30, 30, 200)};
  giveDrawing(mixed);
  openPalettes();
  tapButton("New");
  tapButton("Cancel");
  EXPECT_EQ(current(), mixed);
  tapRow(1);
  tapButton("Load");
  tapButton("Cancel");
  tap("Close");
  tapButton("Cancel");
  tapRow(0);
  EXPECT_EQ(current(), mixed);
  tapButton("New");
  tapButton("Replace them");
  EXPECT_EQ(current(), ColorPalettes::blackAndWhiteColors());
}

TEST_F(ColorsOnScreen, APaletteIsKeptThoughItsScreenIsNeverClosed) {
  start();
  giveDrawing({Qt::red, Qt::blue});
  openPalettes();
  tapButton("Save");
  restart();
  EXPECT_EQ(palettes().colorsAtIndex(0), (Colors{Qt::red, Qt::blue}));
}

TEST_F(ColorsOnScreen, TheLastPaletteStays) {
  start();
  palettes().colors().resize(1);
  openPalettes();
  tapRow(1);
  tapButton("Delete");
  EXPECT_TRUE(question().contains("only one")) << qPrintable(question());
  tapButton("OK");
  EXPECT_EQ(palettes().colors().size(), 1u);
}

TEST_F(ColorsOnScreen, PalettesOfAnySizeCanBeUsedAndAddedTo) {
  start();
  for (int count : {0, 1, 2, 200}) {
    SCOPED_TRACE(count);
    Colors colors;
    for (int i = 0; i < count; ++i) colors << roundedColor(QColor::fromHsv(i * 350 / count, 230, 230));
    palettes().colorsAtIndex(0) = colors;
    palettes().setIndex(0);
    giveDrawing({});
    EXPECT_EQ(inUse(), colors.value(screen().currentColorIndex(), Qt::black));
    openPalettes();
    photo("of any size");
    tap(kBesideCard);
    EXPECT_FALSE(table());

    if (count == 0) {  // no colour to start from
      tap(999, placeOfColor(-2).y());
      tapButton("New");
      tap(kBesideCard);
    }
    const auto before = current().size();
    press(placeOfColor(int(before) - 1));
    tap(300, 600);  // a greyish one
    tapButton("Add");
    EXPECT_EQ(current().size(), before + 1);
    EXPECT_EQ(inUse(), current().value(screen().currentColorIndex()));
    EXPECT_FALSE(colors.contains(inUse()));
  }
}

TEST_F(ColorsOnScreen, ColoursAreAddedAndReplacedAndNoneIsThereTwice) {
  const QColor red(255, 0, 0), blue(0, 0, 255), grey(90, 90, 90), nearlyBlue = QColor::fromRgbF(0.001f, 0, 0.999f);
  const struct {
    const char* name;
    Colors before;  // the first one is pressed
    QColor mixed;
    const char* button;
    Colors after;
  } cases[] = {{"added in its order", {red, grey}, blue, "Add", {red, blue, grey}},
               {"there already", {red, blue}, nearlyBlue, "Add", {red, blue}},
               {"replaced", {red, blue}, grey, "Modify", {blue, grey}},
               {"replaced in another order", {grey, blue}, red, "Modify", {red, blue}},
               {"replaced by itself", {red, blue}, red, "Modify", {red, blue}},
               {"replaced by another one of them", {red, blue}, blue, "Modify", {blue}},
               {"the only one replaced", {red}, blue, "Modify", {blue}}};
  start();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    giveDrawing(c.before);
    tap(kColorButton);
    auto* bar = dynamic_cast<QuilloraColorBoxViewController*>(DrawingPimmBoxSystemViewController::currentBox());
    press(placeOfColor(0));
    ASSERT_TRUE(bar && bar->colorPicker());
    bar->colorPicker()->takeColor(c.mixed);
    tapButton(c.button);
    EXPECT_EQ(QuilloraDocument::currentDocument()->state.colors, c.after);
    EXPECT_EQ(inUse(), roundedColor(c.mixed));
    EXPECT_EQ(palettes().colorsAtIndex(0), ColorPalettes::defaultColors()) << "the saved palettes stay as they are";
  }
}

TEST_F(ColorsOnScreen, TheBarShowsWhatItGivesWhenADrawingBringsAnotherOrder) {
  start();
  giveDrawing({Qt::black, Qt::blue, Qt::red});
  openPalettes();
  tap(kBesideCard);
  const QColor shown = stage->photo().pixelColor((placeOfColor(0) + QPointF(15, 0)).toPoint());
  tap(placeOfColor(0));
  EXPECT_EQ(inUse(), shown);
}

TEST_F(ColorsOnScreen, AColourFromTheCanvasStaysInUseAndCanBeKept) {
  start();
  const QColor black = inUse();
  pickColor({500, 300});  // the paper's
  const QColor picked = inUse();
  ASSERT_NE(picked, black);
  ASSERT_LT(indexOfColor(current(), picked), 0);
  tap(kColorButton);
  EXPECT_EQ(inUse(), picked) << "the bar was only looked at";

  const Colors before = current();
  press(placeOfColor(0));
  ASSERT_TRUE(isPickerOpen());
  pickColor({500, 300});
  photo("picked into the picker");
  tapButton("Add");
  EXPECT_EQ(current().size(), before.size() + 1);
  EXPECT_GE(indexOfColor(current(), picked), 0);
}

TEST_F(ColorsOnScreen, AColourFromTheCanvasComesBackWithItsDrawing) {
  start();
  paint({{300, 300}, {500, 400}});
  pickColor({500, 600});  // the paper's
  const QColor picked = inUse();
  ASSERT_LT(indexOfColor(current(), picked), 0);
  openPalettes();
  tapRow(2);
  EXPECT_TRUE(current().contains(inUse()));
  tapRow(0);
  EXPECT_EQ(inUse(), picked) << "another palette was only tried";
  tapRow(0);
  restart();
  EXPECT_EQ(inUse(), picked);
}

TEST_F(ColorsOnScreen, TheEraseColourLastsUntilAColourOrAnotherBrushIsChosen) {
  start();
  const auto choose = [&](const char* tool, int tag) {
    tap(tool);
    stage->tap(*DrawingPimmBoxSystemViewController::currentBox()->view().viewWithTag(tag));
  };
  const struct {
    const char* name;
    std::function<void()> does;
    bool erases;
  } ways[] = {
      {"the tool's box", [&] { tap("tool.watercolor"); }, true},
      {"ink blending", [&] { tap("layer.blending"); }, true},
      {"a line",
       [&] {
         paint({{300, 300}, {500, 400}});
       },
       true},
      {"the gallery", [&] { tap(kGallery), wait(1), screen().fileManagerViewController().cleanAndClose(); }, true},
      {"another preset", [&] { choose("tool.watercolor", 3); }, false},
      {"another tool", [&] { tap("tool.decal"); }, false},
      {"the patterns", [&] { tap("tool.decal"); }, true},
      {"drawing with them", [&] { tap("pattern.draw"); }, true},
      {"another pattern", [&] { tap("pattern.2"); }, false},
      {"a colour", [&] { tap(placeOfColor(3)); }, false},
      {"a new drawing", [&] { store()->newFile(); }, false}};
  tap("tool.watercolor");
  for (const auto& way : ways) {
    if (!Engine_GetEraseMode()) tap(kColorButton), tap(kEraseColor);
    ASSERT_TRUE(Engine_GetEraseMode()) << way.name;
    way.does();
    wait(1);
    EXPECT_EQ(Engine_GetEraseMode(), way.erases) << way.name;
  }
}

TEST_F(ColorsOnScreen, ThePickerIsNotLeftBehindOtherScreens) {
  start();
  for (QPointF button : {kLayers, kHideAll, kGallery}) {
    const Colors before = current();
    tap(kColorButton);
    press(placeOfColor(0));
    ASSERT_TRUE(isPickerOpen());
    tap(300, 600);
    tap(button);
    EXPECT_FALSE(isPickerOpen());
    EXPECT_EQ(current(), before);
    if (button == kHideAll) tap(kHideAll);
  }
}

TEST_F(ColorsOnScreen, ADrawingThatIsSavedWhileAPaletteIsTriedGetsItsOwnColoursBack) {
  start();
  const Colors own{QColor(200, 30, 30), QColor(30, 30, 200), QColor(40, 40, 40)};
  giveDrawing(own);
  choose(1);
  paint({{300, 300}, {500, 400}});
  openPalettes();
  tapRow(2);
  store()->saveWithSynchronization(false);
  wait(1);
  tapRow(0);
  EXPECT_EQ(inUse(), own[1]);
  tap(kBesideCard);
  restart();
  EXPECT_EQ(current(), own);
  EXPECT_EQ(inUse(), own[1]);
}
