// Packages that came damaged from elsewhere. Each file in "damaged" takes the place of one in a good package.

#include <QFile>
#include <QFileInfo>

#include "document/package/memory.h"
#include "services/plist.h"
#include "tests/document/store_fixture.h"
#include "tests/support/fixtures.h"

namespace {

const QString faults = QString::fromStdString(sourcePath("tests/document/damaged"));

void put(const QString& fault, const QString& into) {
  QFile::remove(into);
  ASSERT_TRUE(QFile::copy(faults + '/' + fault, into));
}

}  // namespace

TEST(Damaged, ALayerThatCannotBeReadOpensAsACopy) {
  QStringList names = QDir(faults).entryList({"layer-*"});
  ASSERT_GE(names.size(), 7);
  for (const QString& fault : names) {
    SCOPED_TRACE(fault.toStdString());
    StoreFixture s;
    QString package = s.drawing(1);
    Bytes background = s.layerPixels(0);
    ASSERT_TRUE(s.startNew());
    put(fault, package + "/Layer~1.png");
    QByteArray damaged = contentOf(package);

    ASSERT_TRUE(s.open(0));
    EXPECT_EQ(s.host->told.size(), 1);
    EXPECT_TRUE(*s.layerPixels(0) == *background) << "what can be read is there";
    QString copy = QuilloraDocument::currentDocument()->fileURL();
    EXPECT_NE(copy, package);
    ASSERT_TRUE(s.save());
    EXPECT_EQ(contentOf(package), damaged) << "the damaged one stays as it is";
    const QString thumbnail = "/QuickLook/Thumbnail.png";
    ASSERT_TRUE(QFileInfo::exists(copy + thumbnail));
    EXPECT_NE(QImage(copy + thumbnail), QImage(package + thumbnail)) << "the copy is shown as it is";
  }
}

TEST(Damaged, OpenedAgainItIsTheSameCopy) {
  struct Case {
    const char* name;
    std::function<void(const QString& package)> damage;
  } cases[] = {
      {"a layer is cut off", [](const QString& package) { QFile::resize(package + "/Layer~1.png", 100); }},
      {"a layer is missing", [](const QString& package) { QFile::remove(package + "/Layer~1.png"); }},
      {"the list of layers is empty",
       [](const QString& package) {
         QVariantMap properties = readPackageProperties(package);
         properties.remove("Layers");
         Files::writeWhole(package + "/Properties.plist", writePlist(properties));
       }},
  };
  for (const auto& [name, damage] : cases) {
    SCOPED_TRACE(name);
    StoreFixture s;
    const QString package = s.drawing(1), other = s.drawing(2);
    const auto open = [&](const QString& path) {
      return s.open(s.store->drawingsFolderAtIndex(0)->getIndexOfFile(path));
    };
    const auto onCanvas = [] { return QuilloraDocument::currentDocument()->fileURL(); };
    damage(package);
    const QByteArray damaged = contentOf(package);

    ASSERT_TRUE(open(package));
    s.paint(1, 3);
    const auto isAsPainted = [&, painted = s.layerPixels(1)] {
      const Bytes now = s.layerPixels(1);  // none: it is empty
      return now && *now == *painted;
    };
    ASSERT_TRUE(open(package)) << "while its copy is on the canvas";
    const QString copy = onCanvas();
    EXPECT_TRUE(isAsPainted());
    ASSERT_TRUE(open(other) && open(package));
    EXPECT_EQ(onCanvas(), copy);
    EXPECT_TRUE(isAsPainted());
    EXPECT_EQ(s.host->told, QStringList(3, s.host->told[0])) << "whoever opens it hears why it is another one";
    EXPECT_EQ(contentOf(package), damaged);

    s.store->rotateElementAtIndex(s.store->drawingsFolderAtIndex(0)->getIndexOfFile(package), Orientation::Clockwise);
    s.settle();
    ASSERT_TRUE(open(other) && open(package));
    EXPECT_EQ(packagesIn(s.folder()).size(), 3);
    s.store->deleteAtIndex(s.store->currentDrawingIndex());
    s.settle();
    ASSERT_TRUE(open(package) && s.save());
    EXPECT_EQ(QFileInfo(onCanvas()).path(), s.folder()) << "what lies in the Trash stays there";
    EXPECT_EQ(packagesIn(s.folder()).size(), 3);
  }
}

TEST(Damaged, AnUnreadableDrawingIsRefusedAndANewOneStarts) {
  QStringList names = QDir(faults).entryList({"properties-*"});
  ASSERT_GE(names.size(), 6);
  const ImaginedMemory memory(qint64(8) << 30);  // so that a thousand layers are too many anywhere
  for (const QString& fault : names) {
    SCOPED_TRACE(fault.toStdString());
    StoreFixture s;
    QString package = s.drawing(1);
    ASSERT_TRUE(s.startNew());
    s.paint(1, 5);
    put(fault, package + "/Properties.plist");
    QByteArray damaged = contentOf(package);

    bool hadDocument = true;
    s.store->loadAtPath(package, 0, [&](bool opened) {
      EXPECT_FALSE(opened);
      hadDocument = QuilloraDocument::currentDocument() != nullptr;
    });
    s.settle();
    EXPECT_FALSE(hadDocument);
    EXPECT_EQ(s.host->told.size(), 1);
    EXPECT_EQ(contentOf(package), damaged);
    EXPECT_EQ(packagesIn(s.folder()).size(), 2) << "the drawing that was painted before was saved";
    ASSERT_TRUE(QuilloraDocument::currentDocument()) << "the next stroke belongs to a drawing";
    EXPECT_FALSE(QuilloraDocument::currentDocument()->isStored());
  }
}

TEST(Damaged, ADrawingThatTheGraphicsCannotHoldIsNeitherShownNorSaved) {
  StoreFixture s;
  const QString package = s.drawing(1);
  const QByteArray stored = contentOf(package);
  ASSERT_TRUE(s.startNew());
  s.host->longest = 63;
  EXPECT_FALSE(s.open(0));
  ASSERT_EQ(s.host->told.size(), 1);
  s.paint(1, 2);
  ASSERT_TRUE(s.save());
  EXPECT_NE(QuilloraDocument::currentDocument()->fileURL(), package);
  EXPECT_EQ(contentOf(package), stored);
}

TEST(Damaged, ALinkInAPackageLeadsNowhere) {
  StoreFixture s;
  QString package = s.drawing(1), properties = package + "/Properties.plist", elsewhere = package + "/../elsewhere";
  ASSERT_TRUE(Files::writeWhole(elsewhere, writePlist(QVariantMap{{"Orientation", 2}, {"Version", "2.0"}})));
  ASSERT_TRUE(QFile::remove(properties) && QFile::link(elsewhere, properties));
  s.store->drawingsFolderAtIndex(0)->forceRefresh();
  EXPECT_EQ(s.store->fileDescriptorAtIndex(0).orientation, Orientation::Upright);
  EXPECT_TRUE(s.store->filePropertiesAtIndex(0).isEmpty());
}

TEST(Damaged, ASmallPackageCannotAskForAllMemory) {
  StoreFixture s;
  QString package = s.drawing(1), picture = package + "/Layer~0.png";
  QFile file(picture);
  ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(16));
  file.write(QByteArray::fromHex("0000271000002710"));  // 10000 × 10000, which one layer may have
  file.close();
  QVariantList layers(200, QVariantMap{{"File", "Layer~0.png"}});
  ASSERT_TRUE(Files::writeWhole(package + "/Properties.plist", writePlist(QVariantMap{{"Layers", layers}})));
  auto read = readPackage(package);
  EXPECT_TRUE(std::holds_alternative<PackageFault>(read));
}

TEST(Damaged, WhatOtherWritersLeaveOutOpens) {
  struct Case {
    const char* name;
    QVariantMap change;

  } cases[] = {
      {"an older version", {{"Version", "1.0"}}},
      {"no version", {{"Version", {}}}},
      {"a layer outside the package", {{"Layers", QVariantList{QVariantMap{{"File", "../x.png"}}}}}},
      {"no layers", {{"Layers", {}}}},
      {"an impossible current layer", {{"LayerIndex", 99}}},
      {"an impossible orientation", {{"Orientation", -7}}},
      {"a paper that is a path", {{"Paper", "../../secret.png"}}},
      {"no number as opacity", {{"Layers", QVariantList{QVariantMap{{"File", "Layer~0.png"}, {"Opacity", qQNaN()}}}}}},
      {"no number at all", {{"Other", qQNaN()}}},
      {"a foreign key", {{"Foreign", 5}}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    StoreFixture s;
    QString package = s.drawing(1), file = package + "/Properties.plist";
    ASSERT_TRUE(s.startNew());
    QVariantMap properties = readPlistFile(file).toMap();
    for (auto [key, value] : c.change.asKeyValueRange())
      value.isValid() ? void(properties[key] = value) : void(properties.remove(key));
    ASSERT_TRUE(Files::writeWhole(file, writePlist(properties)));
    ASSERT_TRUE(s.open(0));
    EXPECT_LT(drawingOnCanvas().currentLayerIndex, drawingOnCanvas().layers.size());
    s.paint(0, 3);
    ASSERT_TRUE(s.save());
    EXPECT_FALSE(QuilloraDocument::currentDocument()->hasChanges());
    QVariantMap saved = QuilloraFileManager::propertiesAtPath(QuilloraDocument::currentDocument()->fileURL());
    EXPECT_EQ(saved.value("Version"), "2.0");
    EXPECT_EQ(saved.value("Foreign"), c.change.value("Foreign"));
    EXPECT_FALSE(saved.value("Paper").toString().contains('/'));
  }
}
