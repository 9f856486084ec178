// What was painted comes back, and nothing on the way can lose it.

#include <QFileInfo>
#include <QSemaphore>
#include <QThread>
#include <filesystem>

#include "document/drawing/current_paper.h"
#include "document/drawing/image_loader.h"
#include "document/engine_images.h"
#include "document/package/desktop_thumbnail.h"
#include "tests/document/store_fixture.h"
#include "tests/support/fixtures.h"

TEST(Save, BringsBackTheSameDrawing) {
  StoreFixture s;
  ASSERT_TRUE(s.startNew());
  configureNumberOfLayers(4);
  auto document = QuilloraDocument::currentDocument();
  DrawingState& state = document->state;
  state.layers = {{.opacity = 100},
                  {.hidden = true, .opacity = 33.3, .blendMode = BlendMode::Multiply},
                  {.opacity = 0.7, .blendMode = BlendMode::Screen, .alphaLocked = true},
                  {.blendMode = BlendMode::Hue}};
  state.currentLayerIndex = 2;
  for (int layer : {0, 1, 3}) s.paint(layer, layer * 50);  // layer 2 stays empty
  state.colors = Colors{QColor(1, 2, 3), QColor(127, 128, 129)};
  state.color0 = QColor::fromRgbF(0.1f, 0.2f, 0.3f);
  s.host->turned = 3;
  CurrentPaper::shared().choose({"canvas.paper.png", {133 / 255.f, 1, 0, 1}});
  Bytes pixels[] = {s.layerPixels(0), s.layerPixels(1), s.layerPixels(2), s.layerPixels(3)};
  ASSERT_TRUE(s.save());
  QString package = document->fileURL();
  const DrawingState saved = state;
  document.reset();

  ASSERT_TRUE(s.startNew());
  CurrentPaper::shared().choose({});
  ASSERT_TRUE(s.open(0));
  document = QuilloraDocument::currentDocument();
  EXPECT_EQ(document->fileURL(), package);
  for (int i = 0; i < 4; ++i) {
    Bytes now = s.layerPixels(i);
    ASSERT_EQ(bool(now), bool(pixels[i])) << i;
    EXPECT_TRUE(!now || *now == *pixels[i]) << "layer " << i;
  }
  EXPECT_TRUE(document->state == saved);
  EXPECT_EQ(document->state.documentOrientation, Orientation::Anticlockwise);
  EXPECT_EQ(document->state.strockCount, 3);
  EXPECT_FALSE(document->hasChanges()) << "an opened drawing must not be written again for nothing";
}

// The layers of a drawing come in parts, and the one before it stays on the canvas until all are there.
TEST(Open, NothingIsLostBySomebodyWhoGoesOnMeanwhile) {
  constexpr int kOpened = 1, kBefore = 2, kMeanwhile = 3;  // the strokes
  const struct {
    const char* what;
    std::function<void(StoreFixture&)> act;
    bool paints = false, opensAnother = false;
  } cases[] = {
      {"nothing", [](auto&) {}},
      {"a stroke", [](auto& s) { s.paint(1, kMeanwhile); }, true},
      {"a stroke and a save", [](auto& s) { s.paint(1, kMeanwhile), s.store->saveWithSynchronization(false); }, true},
      {"undo", [](auto& s) { Engine_Undo(), s.host->display(); }},
      {"another drawing", [](auto& s) { s.store->newFile(); }, false, true},
      {"a closing window", [](auto& s) { s.app.close([] {}, [] {}); }},
  };
  for (const auto& [what, act, paints, opensAnother] : cases)
    for (const double when : {0., 0.8}) {
      SCOPED_TRACE(std::string(what) + " at " + std::to_string(when));
      StoreFixture s;
      const QString opened = s.drawing(kOpened), before = s.drawing(kBefore);
      const QByteArray stored = contentOf(opened);
      bool acted = false;
      s.host->whileComing = [&](double part) {
        if (part >= when && !std::exchange(acted, true)) act(s);
      };
      ASSERT_TRUE(s.open(s.store->drawingsFolderAtIndex(0)->getIndexOfFile(opened)));
      EXPECT_TRUE(acted);
      EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL() == opened, !opensAnother);
      if (!opensAnother) EXPECT_TRUE(*s.layerPixels(1) == *s.pixels(s.host->size, kOpened));
      EXPECT_EQ(contentOf(opened), stored);
      const auto kept = std::get<OpenedPackage>(readPackage(before));
      EXPECT_TRUE(*kept.pictures[1].pixels == *s.pixels(kept.package.size(), paints ? kMeanwhile : kBefore));
    }
}

TEST(Save, HundredsOfLayersOpenAgain) {
  StoreFixture s;
  ASSERT_TRUE(s.startNew());
  configureNumberOfLayers(300);
  s.paint(299, 1);
  ASSERT_TRUE(s.save() && s.startNew() && s.open(0));
  EXPECT_EQ(drawingOnCanvas().layers.size(), 300);
  EXPECT_TRUE(s.layerPixels(299));
}

TEST(Save, AskedForDuringASaveTakesTheLastStroke) {
  StoreFixture s;
  QString package = s.drawing(1);
  s.paint(1, 2);
  int ended = 0;
  s.store->saveWithSynchronization(false, [&](bool saved) { ended += saved; });
  EXPECT_FALSE(s.store->isReady());
  s.paint(1, 3);  // while the first is being written
  for (int i = 0; i < 3; ++i) s.store->saveWithSynchronization(false, [&](bool saved) { ended += saved; });
  s.settle();
  EXPECT_EQ(ended, 4);
  auto read = readPackage(package);
  EXPECT_TRUE(*std::get<OpenedPackage>(read).pictures[1].pixels == *StoreFixture::pixels({64, 48}, 3));
}

// A large drawing is read from the canvas in parts, and the save holds one moment of it all the same.
TEST(Save, OfALargeDrawingMixesNoTwoMoments) {
  constexpr QSizeF kSize(1600, 1400);  // more than a part in each layer
  const struct {
    const char* what;
    std::function<void(StoreFixture&, int turn)> act;  // between the parts
    int moments;
  } cases[] = {{"nothing", [](auto&, int) {}, 0},
               {"a change when some of it has come",
                [](auto& s, int turn) {
                  if (turn == 1) s.paint(0, turn), s.paint(1, turn);
                },
                3},
               {"one change after the other", [](auto& s, int turn) { s.paint(0, turn), s.paint(1, turn); }, 8},
               {"a stroke that is given up",
                [](auto&, int turn) {
                  if (turn == 0) Engine_OnTouchBegan(1, 10, 10);
                  if (turn == 1) Engine_OnTouchMoved(20, 40, 40);
                  if (turn != 2) return;
                  EXPECT_TRUE(Engine_IsBusy()) << "the save has cut it off";
                  Engine_CancelStroke();
                },
                3}};
  for (const auto& [what, act, moments] : cases) {
    SCOPED_TRACE(what);
    StoreFixture s;
    s.host->longest = 4096;
    CurrentPaper::shared().setPaperSize(kSize);
    ASSERT_TRUE(s.startNew());
    constexpr int kFirst = 100;
    s.paint(0, kFirst), s.paint(1, kFirst);
    bool saved = false;
    s.store->saveWithSynchronization(false, [&](bool worked) { saved = worked; });
    int turn = 0;
    const std::function<void()> next = [&] {
      if (saved || turn == moments) return;
      act(s, turn++);
      s.host->display();
      s.app.loop.post(next);
    };
    next();
    for (int i = 0; i < 100 && !saved; ++i) s.app.loop.step(0.1);
    s.settle();
    ASSERT_TRUE(saved);
    const auto read = std::get<OpenedPackage>(readPackage(QuilloraDocument::currentDocument()->fileURL()));
    std::vector<int> seeds{kFirst};
    for (int seed = 0; seed < moments; ++seed) seeds.push_back(seed);
    const auto isOf = [&](int seed) {
      const Bytes whole = StoreFixture::pixels(kSize, seed);
      return *read.pictures[0].pixels == *whole && *read.pictures[1].pixels == *whole;
    };
    EXPECT_EQ(std::ranges::count_if(seeds, isOf), 1) << "both layers are those of one moment";
    s.save();
    const auto now = std::get<OpenedPackage>(readPackage(QuilloraDocument::currentDocument()->fileURL()));
    for (int layer : {0, 1}) EXPECT_TRUE(*now.pictures[size_t(layer)].pixels == *s.layerPixels(layer));
  }
}

// So does an export, which reads each layer in parts.
TEST(Save, AnExportMixesNoTwoMomentsOfALayer) {
  constexpr QSizeF kSize(1600, 1400);
  StoreFixture s;
  s.host->longest = 4096;
  CurrentPaper::shared().setPaperSize(kSize);
  ASSERT_TRUE(s.startNew());
  s.host->size = kSize;
  s.paint(0, 1), s.paint(1, 2);
  LayeredDrawing exported;
  QuilloraImageLoader::imageLoaderWithLayers([&](const LayeredDrawing& drawing) { exported = drawing; });
  s.paint(0, 3);  // when some of it has been read
  ++drawingOnCanvas().stackedEvents;
  s.settle();
  ASSERT_EQ(exported.layers.size(), 2u);
  EXPECT_EQ(exported.layers[0].pixels, layerImage(0));
  EXPECT_EQ(exported.layers[1].pixels, layerImage(1));
}

TEST(Save, AnExportThatWasCancelledReadsNoFurther) {
  StoreFixture s;
  ASSERT_TRUE(s.startNew());
  bool isWanted = true;
  std::optional<LayeredDrawing> exported;
  QuilloraImageLoader::imageLoaderWithLayers([&](const LayeredDrawing& drawing) { exported = drawing; },
                                             [&] { return isWanted; });
  isWanted = false;
  s.settle();
  ASSERT_TRUE(exported) << "somebody waits for the answer";
  EXPECT_EQ(exported->layers.size(), 1u);
}

TEST(Save, ComesBeforeAnythingThatReplacesTheDrawing) {
  struct Case {
    const char* name;
    std::function<void(StoreFixture&)> replace;
  } cases[] = {{"another drawing", [](StoreFixture& s) { s.store->loadAtPath({}, 0); }},
               {"a new drawing", [](StoreFixture& s) { s.store->newFile(); }},
               {"during a save", [](StoreFixture& s) {
                  s.store->saveWithSynchronization(false);
                  s.paint(1, 9);
                  s.store->newFile();
                }}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    StoreFixture s;
    s.drawing(1);
    QString package = s.drawing(2);
    s.paint(1, 9);
    c.replace(s);
    s.settle();
    EXPECT_NE(QuilloraDocument::currentDocument()->fileURL(), package);
    auto read = readPackage(package);
    EXPECT_TRUE(*std::get<OpenedPackage>(read).pictures[1].pixels == *StoreFixture::pixels({64, 48}, 9));
  }
}

TEST(Save, MentionsADiskThatHangs) {
  StoreFixture s;
  s.drawing(1);
  s.paint(1, 9);
  const int savers = QThread::idealThreadCount();
  QSemaphore encoding, arrived, disk;
  const auto occupySavers = [&](auto job) {
    for (int i = 0; i < savers; ++i) loop().work(Priority::Save, job);
  };
  occupySavers([&] { encoding.acquire(); });
  bool saved = false;
  s.store->saveWithSynchronization(false, [&](bool worked) { saved = worked; });
  for (int turn = 0; turn < 100; ++turn) loop().step(0.01);  // until it is encoded next
  occupySavers([&] { arrived.release(), disk.acquire(); });  // and written after these
  loop().step(100);
  EXPECT_EQ(s.host->told.size(), 0);
  encoding.release(savers);
  arrived.acquire(savers);
  loop().step(1);
  loop().step(28);
  EXPECT_EQ(s.host->told.size(), 0);
  loop().step(2);
  loop().step(100);
  EXPECT_EQ(s.host->told.size(), 1) << s.host->told.join('|').toStdString();
  disk.release(savers);
  s.settle();
  EXPECT_TRUE(saved);
  ASSERT_TRUE(s.drawing(2).size());
  loop().step(100);
  EXPECT_EQ(s.host->told.size(), 1);
}

TEST(Save, FollowsADrawingThatMoves) {
  struct Case {
    const char* name;
    std::function<void(StoreFixture&, const QString& package)> move;
    QString ends;  // where the drawing is afterwards, below the documents folder
  } cases[] = {
      {"its folder is renamed", [](StoreFixture& s, auto&) { s.store->setFolderTitle("Garden", 0); }, "Tablet|Garden/"},
      {"to another folder",
       [](StoreFixture& s, auto&) {
         s.store->createFolderWithTitleBackgroundColorIndex("Garden", 1, 2);
         s.store->moveDrawingAtIndex(0, 0);
       },
       "Tablet|Garden/"},
      {"its folder is renamed by another program",
       [](StoreFixture& s, auto&) {
         ASSERT_TRUE(QDir().rename(s.folder(), s.app.files.documents + "/Tablet|Elsewhere"));
       },
       "Tablet|Elsewhere/"},
      {"its folder is removed by another program",
       [](StoreFixture& s, auto&) { ASSERT_TRUE(QDir(s.folder()).removeRecursively()); }, "Tablet|Quillora/"}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    StoreFixture s;
    QString package = s.drawing(1);
    s.paint(1, 9);
    c.move(s, package);
    ASSERT_TRUE(s.save());
    QString path = QuilloraDocument::currentDocument()->fileURL();
    EXPECT_EQ(path, s.app.files.documents + '/' + c.ends + "Quillora 0.qlk");
    auto read = readPackage(path);
    ASSERT_TRUE(std::holds_alternative<OpenedPackage>(read));
    EXPECT_TRUE(*std::get<OpenedPackage>(read).pictures[1].pixels == *StoreFixture::pixels({64, 48}, 9));
    int drawings = 0;
    for (const QString& folder : QDir(s.app.files.documents).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
      drawings += packagesIn(s.app.files.documents + '/' + folder).size();
    EXPECT_EQ(drawings, 1);
  }
}

TEST(Save, NeverReplacesAnotherDrawing) {
  StoreFixture s;
  QString first = s.drawing(1);
  ASSERT_TRUE(s.startNew());
  s.paint(1, 2);
  // Another program uses the number that the new drawing was to get.
  QString taken = QuilloraDocument::currentDocument()->fileURL();
  ASSERT_TRUE(s.app.files.copy(first, taken));
  QByteArray theirs = contentOf(taken);
  ASSERT_TRUE(s.save());
  EXPECT_EQ(contentOf(taken), theirs);
  EXPECT_EQ(packagesIn(s.folder()), QStringList({"Quillora 0.qlk", "Quillora 1.qlk", "Quillora 2.qlk"}));

  // Another program saves the same drawing meanwhile: both versions stay.
  QString ours = QuilloraDocument::currentDocument()->fileURL();
  ASSERT_TRUE(s.app.files.remove(ours));
  ASSERT_TRUE(s.app.files.copy(first, ours));
  theirs = contentOf(ours);
  s.paint(1, 3);
  ASSERT_TRUE(s.save());
  EXPECT_EQ(contentOf(ours), theirs);
  EXPECT_EQ(QuilloraDocument::currentDocument()->name(), "Quillora 2-Tablet.qlk");
  EXPECT_EQ(s.host->told.size(), 1);
}

TEST(Save, ReplacesOnlyWhatTheProgramKnows) {
  StoreFixture s;
  const QString package = s.drawing(1);
  const QByteArray known = packageStamp(package);
  auto read = readPackage(package);
  const DrawingPackage drawing = std::get<OpenedPackage>(read).package;
  ASSERT_TRUE(s.app.files.write(package + "/Layer~1.png", "of another program, just now"));
  EXPECT_TRUE(writePackage(package, drawing, Place::MayBeTaken, known));
  EXPECT_EQ(readPackageEntry(package + "/Layer~1.png"), "of another program, just now");
  EXPECT_FALSE(writePackage(package, drawing, Place::MayBeTaken, packageStamp(package)));
}

TEST(Save, AnUntouchedDrawingIsLeftAlone) {
  StoreFixture s;
  s.drawing(1);
  QString package = s.drawing(2);
  QByteArray stamp = packageStamp(package);
  ASSERT_TRUE(s.open(0));
  ASSERT_TRUE(s.open(1));
  ASSERT_TRUE(s.save());
  EXPECT_EQ(packageStamp(package), stamp);
}

TEST(Save, ShowsOtherPaperInThePreviews) {
  StoreFixture s;
  s.drawing(1);
  QImage before = s.store->thumbnailAtIndex(0);
  CurrentPaper::shared().choose({.color = {1, 0, 0, 1}});
  CurrentPaper::shared().setPaper(false);
  s.host->display();
  ASSERT_TRUE(s.save());
  EXPECT_NE(s.store->thumbnailAtIndex(0), before);
}

TEST(Save, MakesPreviewsOfTheToldSizes) {
  struct Case {
    QSize drawing, thumbnail, preview;
  } cases[] = {{{2048, 1536}, {512, 384}, {1024, 768}}, {{300, 200}, {300, 200}, {150, 100}}, {{7, 5}, {7, 5}, {3, 2}}};
  for (const Case& c : cases) {
    PackageContents contents;
    contents.size = c.drawing;
    contents.preview.size = c.drawing.width() > 1024 ? c.drawing / 2 : c.drawing;
    contents.preview.pixels = StoreFixture::pixels(contents.preview.size, 1);
    DrawingPackage package = encodePackage(contents);
    EXPECT_EQ(QImage::fromData(package.thumbnail).size(), c.thumbnail);
    EXPECT_EQ(QImage::fromData(package.preview).size(), c.preview);
  }
}

// It stands in for the drawing while that opens.
TEST(Save, ThePreviewKeepsThePapersColour) {
  StoreFixture s;
  for (const QColor paper : {QColor(251, 250, 246), QColor(230, 190, 130), QColor(40, 44, 60)}) {
    QImage sheet(64, 48, QImage::Format_RGBA8888);
    sheet.fill(paper);
    const DrawingPackage package = encodePackage({.size = {128, 96}, .preview = {sheet.size(), bytesOf(sheet)}});
    const QColor shown = QImage::fromData(package.preview).pixelColor(20, 20);
    for (const int difference : {shown.red() - paper.red(), shown.green() - paper.green(), shown.blue() - paper.blue()})
      EXPECT_LE(std::abs(difference), 1) << paper.name().toStdString() << shown.name().toStdString();
  }
}

TEST(Save, ALayerThatCannotBeEncodedFailsTheSave) {
  StoreFixture s;
  const QString path = s.app.files.documents + "/Torn.qlk";
  const DrawingPackage package = encodePackage({.size = {8, 8}, .layers = {StoreFixture::pixels({8, 4}, 1)}});
  EXPECT_TRUE(writePackage(path, package, Place::MustBeFree));
  EXPECT_FALSE(QFileInfo::exists(path));
}

TEST(Png, ReadsDeepAndInterlacedFilesAsTheyAreStored) {
  QImage expected(9, 9, QImage::Format_RGBA8888_Premultiplied);
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 9; ++x) expected.setPixel(x, y, qRgb(128 + 10 * y + x, 128 + 10 * y + x, 128 + 10 * y + x));
  for (const char* name : {"grey-16-bit.png", "grey-16-bit-interlaced.png", "colour-16-bit-interlaced.png"}) {
    QFile file(QString::fromStdString(sourcePath("tests/document/pictures/")) + name);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly)) << name;
    const auto picture = decodePng(file.readAll());
    ASSERT_TRUE(picture) << name;
    EXPECT_EQ(imageWithPixels(picture->pixels, picture->size), expected) << name;
  }
}

TEST(Png, EveryPremultipliedColorComesBack) {
  std::vector<std::uint8_t> data;
  for (int alpha = 0; alpha < 256; ++alpha)
    for (int color = 0; color < 256; ++color)
      for (int value : {std::min(color, alpha), alpha / 2, 0, alpha}) data.push_back(std::uint8_t(value));
  auto picture = decodePng(encodePng({256, 256}, makeBytes(data)));
  ASSERT_TRUE(picture);
  EXPECT_TRUE(*picture->pixels == data);
}

TEST(DesktopThumbnail, ShowsTheDrawingUprightAndSaysOfWhichSaveItIs) {
  StoreFixture s;
  const QString package = s.drawing(1);
  EXPECT_EQ(QImage(desktopThumbnailPath(package)).size(), QSize(256, 192));
  s.store->rotateElementAtIndex(0, Orientation::Clockwise);
  s.settle();
  const QImage thumbnail(desktopThumbnailPath(package));
  EXPECT_EQ(thumbnail.size(), QSize(192, 256));
  EXPECT_TRUE(thumbnail.text("Thumb::URI").endsWith("/Tablet%7CQuillora/Quillora%200.qlk"));
  EXPECT_EQ(thumbnail.text("Thumb::MTime").toLongLong(), QFileInfo(package).lastModified().toSecsSinceEpoch());

  const QString half = QFileInfo(desktopThumbnailPath(package)).path() + "/.0123456789abcdef0123456789abcdef.part";
  ASSERT_TRUE(Files::writeWhole(half, "of a killed process"));
  std::filesystem::last_write_time(half.toStdString(),
                                   std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  QuilloraFileManager::fileManager();
  s.settle();
  EXPECT_FALSE(QFileInfo::exists(half));
}
