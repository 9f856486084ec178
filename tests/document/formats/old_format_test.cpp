#include "document/folders/old_format.h"

#include "document/folders/folder_scan.h"
#include "document/store/old_drawing_migration.h"
#include "tests/document/formats/exchange.h"

namespace {

constexpr QSize kSize(20, 12);

struct OldFormat : Exchange {
  void scan() {
    store->refreshFolders();
    settle();
  }
  void writeRaw(const QString& path, const QImage& image) {
    const Bytes bytes = bytesOf(image.mirrored());
    Files::writeWhole(path, {reinterpret_cast<const char*>(bytes->data()), qsizetype(bytes->size())});
  }
};

TEST_F(OldFormat, BecomesAPackageWithAllItsLayersUnderAFreeNumber) {
  app.files.move(drawing(1), folder() + "/Quillora 12.qlk");
  const OldDrawing old{folder(), 12};
  plain(kSize, Qt::white).save(old.layerFile(0, "png"));
  sample(kSize, 2).save(old.layerFile(2, "png"));
  writeRaw(old.layerFile(3, "bytes"), sample(kSize, 3));
  app.defaults.set(old.description(),
                   QVariantList{false, true, 0, 1, "null", 0.5, 1, 1, false, 2, false, 1, 0.25, 1, 3});
  scan();

  const auto drawing = LayeredDrawing::ofPackage(folder() + "/Quillora 13.qlk");
  ASSERT_EQ(drawing.layers.size(), 4u);
  EXPECT_TRUE(drawing.layers[1].isEmpty());
  for (int layer : {2, 3}) EXPECT_LE(difference(drawing.layers[size_t(layer)].image(), sample(kSize, layer)), 1);
  EXPECT_EQ(drawing.layers[2].settings.properties(), (LayerSettings{true, 25, BlendMode::Multiply}.properties()));
  EXPECT_EQ(drawing.layers[3].settings.blendMode, BlendMode::Screen);
  EXPECT_EQ(drawing.properties["PaperColor"].toList()[0].toInt(), 127);
  EXPECT_EQ(drawing.properties["Paper"], "Plain");
  EXPECT_EQ(drawing.properties["LayerIndex"], 3);
  EXPECT_EQ(store->numberOfDrawings(), 2);
  EXPECT_FALSE(QFileInfo::exists(old.layerFile(0, "png")));
  EXPECT_TRUE(oldDrawingsIn(folder()).empty()) << "the raw file would be converted again";

  store->deleteAtIndices({0, 1});
  settle();
  EXPECT_FALSE(holdsDrawings(folder()));
}

TEST_F(OldFormat, RawPaperHasTheScreensSizeAndNoAlpha) {
  app.device.screen = kSize;
  writeRaw(OldDrawing{folder(), 1}.layerFile(0, "bytes"), plain(kSize, Qt::transparent));
  scan();
  EXPECT_EQ(difference(shown(LayeredDrawing::ofPackage(folder() + "/Quillora 1.qlk")), plain(kSize, Qt::black)), 0);
}

TEST_F(OldFormat, WhatCannotBeConvertedWholeStaysAsItIs) {
  const OldDrawing old{folder(), 7};
  plain(kSize, Qt::white).save(old.layerFile(0, "png"));
  Files::writeWhole(old.layerFile(1, "png"), "damaged");
  const QByteArray before = contentOf(folder());
  scan();
  EXPECT_EQ(contentOf(folder()), before);
  EXPECT_TRUE(holdsDrawings(folder()));
  EXPECT_TRUE(QFileInfo::exists(app.files.caches + "/IMG_00000007.xml"));
  EXPECT_TRUE(isDrawingValid(old.description(), tree(folder()).keys()));
  EXPECT_FALSE(isDrawingValid("IMG_00000008.xml", tree(folder()).keys()));

  for (const char* name : {"/THB_00000007.png", "/EXP_00000007.png"}) Files::writeWhole(folder() + name, "x");
  store->update();
  EXPECT_EQ(contentOf(folder()), before);
  EXPECT_TRUE(QFileInfo::exists(app.files.caches + "/THB_00000007.png"));
}

TEST_F(OldFormat, AGroupOfSettingsCountsOnlyWhenItIsWhole) {
  const QVariantList all{true, false, 1, 2, "kraft.png", 0.0, 0.0, 0.0, true, 1, false, 0.5, 0.5, 0.5, 2};
  const struct {
    int length;
    bool firstHidden;
    const char* paper;
    bool thirdHidden;
    int opacity, current;
  } cases[] = {{3, false, "finegrain.paper.png", false, 100, 1},
               {7, true, "finegrain.paper.png", false, 100, 1},
               {9, true, "kraft.png", false, 100, 1},
               {13, true, "kraft.png", true, 100, 1},
               {14, true, "kraft.png", true, 50, 1},
               {15, true, "kraft.png", true, 50, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.length);
    const QVariantMap properties = propertiesOfOldDrawing(all.first(c.length));
    const QVariantList layers = properties["Layers"].toList();
    EXPECT_EQ(layers[1].toMap()["Hidden"], c.firstHidden);
    EXPECT_EQ(layers[3].toMap()["Hidden"], c.thirdHidden);
    EXPECT_EQ(layers[1].toMap()["Opacity"].toInt(), c.opacity);
    EXPECT_EQ(properties["Paper"], c.paper);
    EXPECT_EQ(properties["LayerIndex"], c.current);
  }
  for (const int length : {4, 8, 10}) {
    app.defaults.set("IMG_00000001.xml", all.first(length));
    EXPECT_EQ(parametersForDrawing("IMG_00000001.xml").size(), 14);
  }
}

}  // namespace
