#include <QFile>

#include "document/engine_images.h"
#include "document/package/package.h"
#include "document/store/package_orientation.h"
#include "services/desktop/photo_library.h"
#include "tests/document/store_fixture.h"

TEST(Store, WorkThatIsRefusedIsAnsweredOnce) {
  StoreFixture s;
  const std::map<std::string, std::function<void(Done)>> cases{
      {"open what isn't there", [&](Done done) { s.store->loadAtPath({}, 5, done); }},
      {"open the last import, without one", [&](Done done) { s.store->loadAtPath({}, -1, done); }},
      {"copy what isn't there", [&](Done done) { s.store->copyElementAtIndex(5, 6, done); }},
      {"delete the Trash", [&](Done done) { s.store->deleteFolderAtIndex(-1, done); }}};
  for (const auto& [name, ask] : cases) {
    QList<bool> answers;
    s.host->told.clear();
    ask([&](bool worked) { answers << worked; });
    ask({});
    s.settle();
    EXPECT_EQ(answers, QList<bool>{false}) << name;
    EXPECT_EQ(s.host->told.size(), name.starts_with("copy") ? 2 : 0) << "on the sheet the copy is there already";
  }
}

TEST(Store, ReadsADrawingWithoutOpeningIt) {
  StoreFixture s;
  const QString bare = s.drawing(1);
  s.drawing(2);
  drawingOnCanvas().layers[1].hidden = true;
  ASSERT_TRUE(s.save());
  ASSERT_TRUE(QFile::remove(bare + "/QuickLook/Thumbnail.png"));

  EXPECT_EQ(s.store->numberOfLayersAtIndex(0), 2);
  EXPECT_EQ(s.store->attachmentAtIndexForLayer(0, 1).size(), QSize(64, 48));
  EXPECT_TRUE(s.store->attachmentAtIndexForLayer(1, 1).isNull()) << "it is hidden";
  EXPECT_EQ(s.store->attachmentAtIndexPath(0, 1), s.store->attachmentAtIndex(1));
  EXPECT_EQ(s.store->numberOfThumbnails(), 1);
  EXPECT_EQ(s.store->convertThumbnailIndex(0), 1) << "the first drawing has none";
  EXPECT_EQ(s.store->imageAtThumbnailIndex(0).size(), QSize(64, 48));
  for (int index : {-1, 2}) {
    SCOPED_TRACE(index);
    EXPECT_EQ(s.store->imageNameAtIndex(index), QString());
    EXPECT_EQ(s.store->numberOfLayersAtIndex(index), 0);
    EXPECT_TRUE(s.store->imageAtThumbnailIndex(index).isNull());
    EXPECT_TRUE(s.store->attachmentAtIndexForLayer(index, 0).isNull());
  }
}

TEST(Store, ThePictureForOtherPagesHasABadge) {
  StoreFixture s;
  EXPECT_TRUE(s.store->attachmentForEmail().isEmpty());
  s.drawing(1);
  s.host->size *= 2;  // the picture is half as large as the canvas
  std::optional<bool> saved;
  s.store->exportFromTarget([&](bool worked) { saved = worked; });
  s.settle();
  EXPECT_EQ(saved, true);
  const QImage image(photoLibraryFolder() + "/Quillora/Quillora.png");
  const QImage shown = smallCanvasImage().convertToFormat(image.format());
  EXPECT_EQ(image.copy(0, 0, 58, 42), shown.copy(0, 0, 58, 42));
  EXPECT_NE(image.copy(58, 42, 6, 6), shown.copy(58, 42, 6, 6));
}

TEST(Store, APackageIsTurnedWithItsPreviewsOrNotAtAll) {
  StoreFixture s;
  const QString package = s.drawing(1);
  const QString thumbnail = package + "/QuickLook/Thumbnail.png", preview = package + "/QuickLook/Preview.jpg";
  const auto turn = [&] { return readPackageProperties(package)["Orientation"].toInt(); };
  ASSERT_TRUE(updateImageOrientationAtPath(package, Orientation::UpsideDown));
  EXPECT_EQ(turn(), 1);
  EXPECT_EQ(QImage(thumbnail).size(), QSize(64, 48));
  ASSERT_TRUE(updateImageOrientationAtPath(package, Orientation::Clockwise, Orientation::Clockwise));
  EXPECT_EQ(turn(), 2);
  EXPECT_EQ(QImage(thumbnail).size(), QSize(48, 64));
  EXPECT_EQ(QImage(preview).size(), QSize(24, 32));

  ASSERT_TRUE(s.app.files.write(preview, "no picture"));
  EXPECT_FALSE(updateImageOrientationAtPath(package, Orientation::Upright, Orientation::Anticlockwise));
  EXPECT_EQ(turn(), 2);
  EXPECT_EQ(QImage(thumbnail).size(), QSize(48, 64));
}

TEST(Store, ADrawingThatWasCopiedOutOfTheCloudByHandCanBeTurned) {
  StoreFixture s;
  const QString plain = s.drawing(1), package = s.folder() + "/Copied.qlk";
  ASSERT_TRUE(addVersion(package, plain, {}) && Files::writeWhole(package + "/notes.txt", "mine"));
  const int index = s.store->drawingsFolderAtIndex(0)->getIndexOfFile(package);
  s.store->rotateElementAtIndex(index, Orientation::Clockwise);
  EXPECT_EQ(s.store->fileDescriptorAtIndex(index).orientation, Orientation::Clockwise);
  EXPECT_EQ(readPackageEntry(package + "/Layer~1.png"), readPackageEntry(plain + "/Layer~1.png"));
  EXPECT_TRUE(QFileInfo::exists(package + "/notes.txt"));
}

TEST(Store, ABusyAlertAndAnExportLeaveDrawingsAlone) {
  StoreFixture s;
  s.drawing(1);
  s.paint(1, 2);  // unsaved
  const QByteArray before = contentOf(s.app.files.documents);
  s.store->showAlertView();
  s.store->exportToDocuments();
  s.store->hideAlertView();
  s.settle();
  EXPECT_EQ(contentOf(s.app.files.documents), before);
  EXPECT_TRUE(s.store->isReady() && s.host->told.isEmpty());
  EXPECT_FALSE(s.store->thumbnailAtIndex(0).isNull());
  EXPECT_TRUE(s.store->smallImageAtIndex(0).isNull()) << "thumbnails are all there is";
}
