#include "document/formats/export.h"

#include <QDir>
#include <thread>

#include "document/formats/pack_bits.h"
#include "document/formats/pdf.h"
#include "document/formats/psd_writer.h"
#include "document/formats/swatches.h"
#include "services/desktop/photo_library.h"
#include "services/info_settings.h"
#include "tests/document/formats/exchange.h"
#include "tests/document/small_disk.h"

namespace {

using Export = Exchange;
constexpr QSize kSize(37, 22);

LayeredDrawing layered(Orientation orientation = Orientation::Upright) {
  return {.size = kSize,
          .orientation = orientation,
          .layers = {{.pixels = plain(kSize, QColor(240, 230, 200))},
                     {{.opacity = 50, .blendMode = BlendMode::Multiply}, sample(kSize, 1)},
                     {},
                     {{.hidden = true, .blendMode = BlendMode::Hue}, sample(kSize, 2)},
                     {{.blendMode = BlendMode::LinearBurn}, sample(kSize, 3)}}};
}

TEST_F(Export, PsdToolsReadsEveryLayerAsItIsShown) {
  const LayeredDrawing drawing = layered(Orientation::Clockwise);
  ASSERT_FALSE(exportPsd(drawing, at("a.psd")));
  EXPECT_EQ(
      run("/usr/bin/python3", {fixture("read_psd.py"), at("a.psd")}).toStdString(),
      "Layer 0,255,True,NORMAL\nLayer 1,128,True,MULTIPLY\nLayer 3,255,False,HUE\nLayer 4,255,True,LINEAR_BURN\n");
  for (int number = 0; const size_t layer : {0u, 1u, 3u, 4u})
    EXPECT_LE(difference(QImage(at(QString("a.psd.%1.png").arg(number++))),
                         turnImage(drawing.layers[layer].pixels, drawing.orientation)),
              1);
  EXPECT_LE(difference(QImage(at("a.psd.merged.png")), shown(drawing)), 1);
}

TEST_F(Export, WhatGoesOutComesBackAsTheSamePicture) {
  const std::pair<Exporter, const char*> formats[] = {
      {exportPsd, "psd"}, {exportPackage, "qlk"}, {exportFlatPng, "png"}};
  for (const auto& [write, ending] : formats)
    for (int orientation = 0; orientation < 4; ++orientation) {
      const QString path = at(QString("%1.%2").arg(orientation).arg(ending));
      const LayeredDrawing drawing = layered(Orientation(orientation));
      ASSERT_FALSE(write(drawing, path));
      EXPECT_LE(difference(shown(imported(path)), shown(drawing)), 2) << path.toStdString();
    }
}

TEST_F(Export, EveryBlendModeLooksAsOnTheCanvasAndSurvivesAPsd) {
  startNew();
  const QSize size = host->size.toSize();
  LayeredDrawing drawing{.size = size,
                         .layers = {{.pixels = plain(size, QColor(40, 120, 200))}, {.pixels = sample(size, 1)}}};
  for (int i : {0, 1}) Engine_SetLayerBaseRawData(i, bytesOf(drawing.layers[size_t(i)].pixels), {});
  host->display();
  for (int mode = 0; mode <= int(BlendMode::Luminosity); ++mode) {
    if (mode == 5 || mode == 6) continue;  // no modes of layers
    SCOPED_TRACE(mode);
    drawing.layers[1].settings.blendMode = BlendMode(mode);
    Engine_SetLayerCompositingMode(1, mode);
    if (BlendMode(mode) != BlendMode::Hardmix) {  // where it jumps, rounding decides
      EXPECT_LE(difference(shown(drawing), previewImage()), 4);
    }
    ASSERT_FALSE(exportPsd(drawing, at("a.psd")));
    EXPECT_EQ(imported(at("a.psd")).layers.back().settings.blendMode, BlendMode(mode));
  }
}

TEST_F(Export, TransparentPicturesLackThePaperAndLayersAreFilesOfTheirOwn) {
  LayeredDrawing drawing = layered();
  drawing.layers[1].settings.hidden = true;
  ASSERT_FALSE(exportTransparentPng(drawing, at("a.png")));
  EXPECT_LE(difference(QImage(at("a.png")), drawing.layers[4].pixels), 1);

  ASSERT_FALSE(exportLayers(drawing, at(exportName("x/QUILLORA 00000012.qlk"))));
  EXPECT_EQ(QDir(at("Quillora 12/Layers")).entryList(QDir::Files).join(','),
            "Quillora 12 Layer 0.png,Quillora 12 Layer 1.png,Quillora 12 Layer 3.png,Quillora 12 Layer 4.png");
  EXPECT_LE(difference(QImage(at("Quillora 12/Quillora 12 Flat.png")), shown(drawing)), 1);
}

TEST_F(Export, AFailureLeavesNothing) {
  LayeredDrawing damaged = layered();
  damaged.layers[4] = {.file = at("gone.png")};
  for (const Exporter write : {exportPsd, exportPackage, exportFlatPng, exportTransparentPng, exportLayers}) {
    EXPECT_TRUE(write(damaged, at("out")));
    EXPECT_TRUE(write({.layers = {{}, {}}}, at("out")));
    EXPECT_TRUE(write(layered(), "/dev/null/out"));
  }
  EXPECT_TRUE(QDir(elsewhere.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
}

TEST_F(Export, ADiskThatGetsFullOnTheWayIsAFailure) {
  constexpr qint64 kBlock = 4096;
  constexpr QSize kLarge(200, 150);
  const LayeredDrawing drawing{.size = kLarge, .layers = {{.pixels = sample(kLarge, 1)}}};
  ASSERT_FALSE(exportFlatPng(drawing, at("page.png")));
  using Write = std::function<std::optional<Error>(const QString& path)>;
  const std::pair<const char*, Write> formats[] = {
      {"psd", [&](const QString& path) { return exportPsd(drawing, path); }},
      {"png", [&](const QString& path) { return exportFlatPng(drawing, path); }},
      {"pdf", [&](const QString& path) { return writePdf({at("page.png")}, path); }}};
  for (const auto& [name, write] : formats) {
    ASSERT_FALSE(write(at(name)));
    const qint64 size = QFileInfo(at(name)).size();
    ASSERT_GT(size, 5 * kBlock);
    for (qint64 room = 0; room < size; room += kBlock) {
      SmallDisk disk;
      if (!disk) GTEST_SKIP() << "no right to mount a disk here";
      disk.fill(room);
      EXPECT_TRUE(write(disk.path() + "/out")) << name << " of " << size << " bytes with room for " << room;
      EXPECT_FALSE(QFileInfo::exists(disk.path() + "/out"));
    }
  }
}

TEST_F(Export, APausedWriterWaitsUntilItIsCancelled) {
  const auto pause = std::make_shared<WriterPause>();
  PSDWriter writer(kSize, pause);
  writer.addLayerWithImage(sample(kSize, 1), "Layer 0", {});
  pause->setPaused(true);
  std::optional<Error> error;
  std::jthread writing([&] { error = writer.createPSDFile(at("a.psd")); });
  pause->setCancelled(true);
  writing.join();
  EXPECT_TRUE(error && error->code == ENOMEM);
  EXPECT_FALSE(QFileInfo::exists(at("a.psd")));
}

TEST_F(Export, PopplerFindsEveryPixelOnAPageOfItsSize) {
  const QImage pages[] = {shown(layered()), shown(layered(Orientation::Clockwise))};
  for (int i : {0, 1}) ASSERT_FALSE(writePng(pages[i], at(QString("%1.png").arg(i))));
  ASSERT_FALSE(writePdf({at("0.png"), at("1.png")}, at("a.pdf")));
  run("pdfimages", {"-png", at("a.pdf"), at("page")});
  for (int i : {0, 1}) EXPECT_EQ(difference(QImage(at(QString("page-00%1.png").arg(i))), pages[i]), 0);
  EXPECT_TRUE(run("pdfinfo", {"-l", "2", at("a.pdf")}).simplified().contains("Page 2 size: 22 x 37 pts"));

  Files::writeWhole(at("b.pdf"), QuilloraPDFGenerator::pdfFromImages({pages[0], pages[1]}));
  EXPECT_TRUE(run("pdfinfo", {"-l", "2", at("b.pdf")}).simplified().contains("Page 2 size: 37 x 22 pts"));
  EXPECT_TRUE(QuilloraPDFGenerator::pdfFromImages({}).isEmpty());
}

TEST_F(Export, TheBackupAddsAPhotoOrGivesUpAfterFourTries) {
  QuilloraInfoSettings::shared().backupToPhotos = true;
  const QString package = drawing(1), album = photoLibraryFolder() + "/Quillora";
  EXPECT_FALSE(QFileInfo::exists(album)) << "only the gallery's save backs up";
  Files::writeWhole(album, "in the way");
  store->saveWithSynchronization(true);
  for (int attempt = 0; attempt < 4; ++attempt) {
    EXPECT_TRUE(host->told.isEmpty());
    if (attempt > 0) app.loop.step(5);
    settle();
  }
  EXPECT_EQ(host->told.size(), 1);

  QFile::remove(album);
  store->saveWithSynchronization(true);
  settle();
  EXPECT_LE(difference(QImage(album + '/' + exportName(package) + ".png"), shown(LayeredDrawing::ofPackage(package))),
            1);
}

TEST(PackBits, RunsAndLiteralsEndAtTheirLimits) {
  ByteBuffer different(128);
  std::iota(different.begin(), different.end(), 0);
  EXPECT_EQ(packedBits(ByteBuffer{1, 1, 1, 2, 3}), (ByteBuffer{0xfe, 1, 1, 2, 3}));
  EXPECT_EQ(packedBits(ByteBuffer(129, 7)), (ByteBuffer{0x81, 7, 0, 7}));
  EXPECT_EQ(packedBits(different).size(), 130u);
  ByteBuffer back(128);
  EXPECT_TRUE(unpackBits(packedBits(different), back));
  EXPECT_EQ(back, different);
}

TEST(Swatches, ComeBackAndOtherBlocksArePassedOver) {
  EXPECT_EQ(ASEWriter().writeColors({{255, 0, 0}}).data.size(), 12u + 6 + 34);
  std::vector<Swatch> colors;
  for (int i = 0; i < 256; ++i) colors.push_back({i, 255 - i, 0});
  EXPECT_EQ(ASEReader().readASEData(ASEWriter().writeColors(colors).data).colors, colors);
  EXPECT_EQ(ASEReader().readASEFile(fixture("mixed-and-cut-off.ase").toStdString()).colors,
            (std::vector<Swatch>{{255, 0, 0}, {255, 0, 0}}));
  EXPECT_EQ(ASEReader().readASEFile(fixture("read_psd.py").toStdString()).description(), "<array>\n</array>");
}

}  // namespace
