#include <sys/stat.h>

#include <QColorSpace>
#include <QDir>

#include "document/drawing/quillora_document.h"
#include "document/formats/package_builder.h"
#include "services/plist.h"
#include "tests/document/formats/exchange.h"

namespace {

using Import = Exchange;

QByteArray contents(const QString& path) { return readPackageEntry(path); }

TEST_F(Import, GroupsMasksAndClippingGoIntoPlainLayers) {
  for (const char* name : {"groups-and-masks.psd", "groups-and-masks-zipped.psd"}) {
    SCOPED_TRACE(name);
    const LayeredDrawing drawing = imported(fixture(name));
    ASSERT_EQ(drawing.layers.size(), 6u);
    const struct {
      QRect painted;
      QRgb color;
      bool hidden;
      double opacity;
      BlendMode mode;
    } expected[] = {{{0, 0, 8, 6}, 0xffffffff, false, 1, BlendMode::Normal},
                    {{0, 0, 3, 2}, 0xffff0000, false, 1, BlendMode::Normal},      // beyond the top left
                    {{6, 4, 2, 2}, 0xff00ff00, false, 0.5, BlendMode::Multiply},  // in a faint group
                    {{0, 0, 2, 2}, 0xff0000ff, true, 0.5, BlendMode::Normal},     // in a hidden group in that
                    {{0, 3, 2, 3}, 0xff0a141e, false, 1, BlendMode::Normal},      // half masked
                    {{0, 3, 2, 3}, 0xffffff00, false, 1, BlendMode::Screen}};     // clipped to that
    for (size_t i = 0; const auto& layer : expected) {
      SCOPED_TRACE(i);
      QImage picture = plain({8, 6}, Qt::transparent);
      QPainter(&picture).fillRect(layer.painted, QColor(layer.color));
      const auto& found = drawing.layers[i++];
      EXPECT_EQ(difference(found.image(), picture), 0);
      EXPECT_EQ(found.settings.hidden, layer.hidden);
      EXPECT_NEAR(found.settings.opacity, layer.opacity * 100, 1);
      EXPECT_EQ(found.settings.blendMode, layer.mode);
    }
  }
}

// As another program shows it.
struct Judged : Import {
  QImage expected(const QString& psd) {
    run("/usr/bin/python3", {"-c",
                             "import sys, psd_tools\n"
                             "psd_tools.PSDImage.open(sys.argv[1]).composite(force=True).save(sys.argv[2])",
                             psd, at("expected.png")});
    return QImage(at("expected.png"));
  }
};

TEST_F(Judged, WhatGroupsAndClippingDoAsOneIsMerged) {
  const LayeredDrawing drawing = imported(fixture("groups-merged.psd"));
  EXPECT_EQ(drawing.layers.size(), 11u) << "the paper, the ground, one for each case, and two that may stay";
  const QRect thinMask(10, 0, 2, 4);  // there the other program multiplies
  QImage image = shown(drawing), judged = expected(fixture("groups-merged.psd"));
  EXPECT_EQ(image.pixel(10, 3), qRgb(230, 30, 20));
  EXPECT_NEAR(qRed(image.pixel(10, 0)), 215, 1);
  for (QImage* picture : {&image, &judged}) {
    picture->convertTo(QImage::Format_ARGB32_Premultiplied);
    QPainter(picture).fillRect(thinMask, Qt::black);
  }
  EXPECT_LE(difference(image, judged), 2);
}

TEST_F(Judged, PathsMaskLayersAndGroups) {
  const QImage image = shown(imported(fixture("paths.psd"))), judged = expected(fixture("paths.psd"));
  for (const QPoint point : {QPoint(0, 0), {12, 4}, {6, 6}, {12, 12}, {16, 16}, {7, 17}, {24, 8}, {30, 10}, {36, 16}})
    EXPECT_NEAR(qRed(image.pixel(point)), qRed(judged.pixel(point)), 2) << point.x() << ", " << point.y();
  EXPECT_EQ(image.pixel(2, 2), qRgb(230, 30, 20)) << "the edges are sharp; the other program's aren't";
}

TEST_F(Import, ReadsWhatImageMagickWrites) {
  sample({30, 20}, 1).save(at("a.png"));
  for (const char* compression : {"None", "RLE", "Zip"})
    for (const char* colors : {"sRGB", "Gray"}) {
      SCOPED_TRACE(std::string(compression) + ' ' + colors);
      run("convert", {"-size", "40x30", "xc:#c86432", "xc:#c86432", "(", at("a.png"), "-repage", "+15+4", ")",
                      "-colorspace", colors, "-depth", "8", "-compress", compression, at("a.psd")});
      run("convert", {at("a.psd[1-2]"), "-flatten", at("flat.png")});
      const LayeredDrawing drawing = imported(at("a.psd"));
      EXPECT_EQ(drawing.layers.size(), 3u);
      EXPECT_LE(difference(shown(drawing), QImage(at("flat.png"))), 2);
    }
}

TEST_F(Import, UndoesThePredictionOfZippedRows) {
  const QImage image = shown(imported(fixture("zip-with-prediction.psd")));
  ASSERT_EQ(image.size(), QSize(4, 2));
  for (int i = 0; const int grey : {10, 20, 30, 40, 250, 4, 250, 250}) {
    EXPECT_EQ(image.pixel(i % 4, i / 4), qRgb(grey, grey, grey));
    ++i;
  }
}

TEST_F(Import, PicturesStayAsTheyAreShownWhateverTheirShape) {
  const struct {
    const char* name;
    Idiom device;
    QSize picture;
    int tolerance;
  } cases[] = {{"a.PNG", Idiom::Tablet, {40, 30}, 0},
               {"b.tiff", Idiom::Tablet, {30, 40}, 0},
               {"c.jpg", Idiom::Phone, {40, 30}, 40}};
  for (const auto& [name, device, size, tolerance] : cases) {
    SCOPED_TRACE(name);
    app.device.idiom = device;
    QImage picture = plain(size, Qt::gray);
    QPainter(&picture).fillRect(0, 0, 16, 8, Qt::black);
    picture.save(at(name), nullptr, 100);
    const QByteArray before = contents(at(name));
    const LayeredDrawing drawing = imported(at(name));
    EXPECT_EQ(drawing.size, size) << "nobody turns a monitor";
    EXPECT_EQ(drawing.orientation, Orientation::Upright);
    EXPECT_LE(difference(shown(drawing), picture), tolerance);
    EXPECT_EQ(drawing.properties["LayerIndex"], 1);
    EXPECT_TRUE(drawing.properties["QuilloraDocumentIsUsingPhotoImport"].toBool());
    EXPECT_EQ(contents(at(name)), before);
  }
}

TEST_F(Import, APhotographThatIsTooLargeForTheCanvasGetsSmaller) {
  host->longest = 64;
  for (const char* name : {"a.jpg", "a.png"}) {
    plain({200, 100}, Qt::red).save(at(name));
    EXPECT_LE(difference(shown(imported(at(name))), plain({50, 25}, Qt::red)), 1) << name;
  }
}

TEST_F(Import, ColorsOfAWiderSpaceLookAsElsewhere) {
  const QColor color(60, 120, 180);
  QImage wide = plain({40, 30}, color).convertToFormat(QImage::Format_RGB32);
  wide.setColorSpace(QColorSpace::SRgb);
  wide.convertToColorSpace(QColorSpace::AdobeRgb);
  ASSERT_GT(std::abs(qRed(wide.pixel(0, 0)) - color.red()), 10);
  wide.save(at("wide.jpg"), nullptr, 100);
  wide.save(at("wide.png"));
  Files::writeWhole(at("profile.icc"), wide.colorSpace().iccProfile());
  run("convert", {"-size", "40x30", "xc:" + QColor(wide.pixel(0, 0)).name(), "-profile", at("profile.icc"), "-depth",
                  "8", "-type", "TrueColor", at("wide.psd")});
  for (const char* name : {"wide.jpg", "wide.png", "wide.psd"})
    EXPECT_LE(difference(shown(imported(at(name))), plain({40, 30}, color)), 2) << name;
}

TEST_F(Import, BadFilesMakeNoDrawingAndSayWhy) {
  const QString package = drawing(1);
  const auto spoilt = [&](const QString& name, const QString& entry) {
    app.files.copy(package, at(name));
    QFile::remove(at(name) + '/' + entry);
    return at(name) + '/' + entry;
  };
  QFile::link(package + "/Layer~1.png", spoilt("link.qlk", "Layer~1.png"));
  spoilt("no-properties.qlk", "Properties.plist");
  Files::writeWhole(spoilt("new.qlk", "Properties.plist"), writePlist(QVariantMap{{"Version", "3.0"}}));
  for (const char* name : {"cut.jpg", "cut.png", "cut.tiff"}) {
    sample({200, 200}, 1).save(at(name));
    QFile::resize(at(name), QFileInfo(at(name)).size() * 3 / 4);
  }
  QByteArray bomb = contents(package + "/Layer~1.png");
  Files::writeWhole(at("bomb.png"), bomb.replace(16, 8, QByteArray("\0\0\x3f\0\0\0\x3f\0", 8)));
  sample({4, 4}, 1).save(at("other.png"), "bmp");
  run("convert", {"xc:red", "-colorspace", "CMYK", at("inks.tiff")});
  run("convert", {"xc:red", "-type", "TrueColor", "-interlace", "plane", at("channels-apart.tiff")});
  ::mkfifo(qPrintable(at("pipe.png")), 0600);

  QStringList paths{at("missing.png")};
  for (const QString& folder : {fixture("bad"), elsewhere.path()})
    for (const QString& name : QDir(folder).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot))
      paths << folder + '/' + name;
  ASSERT_GT(paths.size(), 25);
  app.bundle.setLanguage("fr");
  for (const QString& path : paths) {
    const auto error = tryImport(path);
    ASSERT_TRUE(error) << path.toStdString();
    EXPECT_NE(tr(QString::fromStdString(error->text)).toStdString(), error->text) << "isn't translated";
  }
  EXPECT_EQ(packagesIn(folder()).size(), 1);
}

TEST_F(Import, SavesTheOpenDrawingAndTakesAnotherNumber) {
  startNew();
  paint(1, 5);
  sample({40, 30}, 1).save(at("a.png"));
  imported(at("a.png"));
  EXPECT_EQ(packagesIn(folder()).size(), 2);
  EXPECT_FALSE(QuilloraDocument::currentDocument()->hasChanges());
  EXPECT_EQ(store->lastImportedIndex(), 1);
  EXPECT_TRUE(open(-1));
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), store->lastImportedPath());
}

TEST_F(Import, APackageIsCopiedUnlessItIsInAFolderAlready) {
  const QString package = drawing(1);
  app.files.copy(package, at("x.Quillora"));
  Files::writeWhole(at("x.Quillora/stowaway"), "x");
  EXPECT_EQ(difference(shown(imported(at("x.Quillora"))), shown(LayeredDrawing::ofPackage(package))), 0);
  EXPECT_FALSE(QFileInfo::exists(store->lastImportedPath() + "/stowaway"));

  store->createFolderWithTitleBackgroundColorIndex("Other", 1, 1);
  store->selectFolderAtIndex(0);
  imported(package);
  EXPECT_EQ(store->lastImportedPath(), package);
  EXPECT_EQ(store->numberOfDrawings(), 2);
}

TEST_F(Import, TheBuilderTurnsAndFitsAPictureOfAnotherShape) {
  PSD2QLKDocument builder({60, 80});
  builder.addLayerWithImage(plain({100, 50}, Qt::red), {});
  builder.addLayerWithImage({}, {.hidden = true});
  const DrawingPackage package = builder.commit();
  QImage expected = plain({60, 80}, Qt::transparent);
  QPainter(&expected).fillRect(10, 0, 40, 80, Qt::red);
  EXPECT_EQ(difference(QImage::fromData(package.layers[1]), expected), 0);
  EXPECT_FALSE(package.properties["Layers"].toList()[2].toMap().contains("File"));
  EXPECT_EQ(QImage::fromData(package.preview).size(), QSize(30, 40));
}

}  // namespace
