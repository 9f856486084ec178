// Ways in which work was once lost without a word.

#include <sys/stat.h>
#include <unistd.h>

#include <QDirIterator>
#include <QScopeGuard>

#include "document/drawing/quillora_document.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "services/plist.h"
#include "tests/document/small_disk.h"
#include "tests/document/store_fixture.h"

namespace {

TEST(NothingLost, ADamagedLayerListOpensAsACopyWithAllLayers) {
  const QVariantMap bottom{{"File", "Layer~0.png"}, {"Opacity", 100.0}};
  const QVariant lists[] = {{},     QVariantList{},       "text",
                            bottom, QVariantList{bottom}, QVariantList{bottom, QVariantMap{{"Fild", "Layer~1.png"}}}};
  for (const QVariant& list : lists) {
    SCOPED_TRACE(&list - lists);
    StoreFixture s;
    const QString package = s.drawing(1), file = package + "/Properties.plist";
    const Bytes painted = s.layerPixels(1);
    ASSERT_TRUE(s.startNew());
    QVariantMap properties = readPlistFile(file).toMap();
    properties["Layers"] = list;
    ASSERT_TRUE(Files::writeWhole(file, writePlist(properties)));
    const QByteArray damaged = contentOf(package);

    ASSERT_TRUE(s.open(0));
    EXPECT_EQ(s.host->told.size(), 1);
    ASSERT_EQ(drawingOnCanvas().layers.size(), 2);
    EXPECT_TRUE(*s.layerPixels(1) == *painted);
    EXPECT_EQ(drawingOnCanvas().layers[1].opacity, 100);
    s.paint(1, 2);
    ASSERT_TRUE(s.save());
    EXPECT_EQ(contentOf(package), damaged);
  }
}

TEST(NothingLost, ASaveKeepsFilesThatItDoesNotKnow) {
  SmallDisk small;
  if (!small) GTEST_SKIP() << "no right to mount a disk here";
  StoreFixture s(small.path());
  const QString package = s.drawing(1);
  const QStringList foreign{"/notes.txt", "/QuickLook/Icon.png", "/more/.hidden"};
  for (const QString& name : foreign) ASSERT_TRUE(Files::writeWhole(package + name, "mine"));
  for (const char* target : {"notes.txt", "nowhere"}) ASSERT_TRUE(QFile::link(target, package + "/to " + target));
  ASSERT_TRUE(Files::writeWhole(package + "/film.mov", QByteArray(600'000, 'x'))) << "there is no room for two";
  ASSERT_TRUE(s.startNew() && s.open(0));
  s.paint(1, 2);
  ASSERT_TRUE(s.save());
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), package);
  for (const QString& name : foreign) EXPECT_TRUE(QFileInfo::exists(package + name)) << name.toStdString();
  for (const char* target : {"notes.txt", "nowhere"})
    EXPECT_TRUE(QFileInfo(package + "/to " + target).isSymLink()) << target;
  EXPECT_EQ(QFileInfo(package + "/film.mov").size(), 600'000);
}

// Somebody has copied it by hand out of the cloud's folder, where two devices had saved it at once.
TEST(NothingLost, APackageWithTwoVersionsKeepsBoth) {
  for (const char* missing : {"", "/Layer~0.png", "/Manifest.plist"}) {
    SCOPED_TRACE(missing);
    StoreFixture s;
    QStringList pictures;
    const QString name = (*missing ? "Both" : QString(250, 'x')) + ".qlk", package = s.folder() + '/' + name;
    for (int seed : {1, 2}) {
      const QString drawing = s.drawing(seed);
      pictures << readPackageEntry(drawing + "/Layer~1.png").toHex();
      ASSERT_TRUE(addVersion(package, drawing, {}));
    }
    const QList<Version> heads = readVersions(package).heads;
    ASSERT_EQ(heads.size(), 2);
    if (*missing) ASSERT_TRUE(QFile::remove(heads[1].directory + missing));
    for (const QString& drawing : packagesIn(s.folder()))
      if (drawing != name) ASSERT_TRUE(s.app.files.remove(s.folder() + '/' + drawing));
    ASSERT_TRUE(s.startNew());
    s.store->refreshFolderContentWithCompletion({});
    ASSERT_TRUE(s.open(0));
    pictures.removeOne(readPackageEntry(heads[0].directory + "/Layer~1.png").toHex());
    s.paint(1, 3);
    ASSERT_TRUE(s.save());
    EXPECT_TRUE(std::holds_alternative<OpenedPackage>(readPackage(QuilloraDocument::currentDocument()->fileURL())));
    QStringList left;
    for (QDirIterator all(s.folder(), {"Layer~1.png"}, QDir::Files, QDirIterator::Subdirectories); all.hasNext();)
      left << readPackageEntry(all.next()).toHex();
    EXPECT_TRUE(left.contains(pictures[0]));
  }
}

TEST(NothingLost, ANewDrawingStaysWhenACopyThatGotItsNameIsDeleted) {
  StoreFixture s;
  const QString first = s.drawing(1);
  ASSERT_TRUE(s.startNew());
  s.paint(1, 2);
  const Bytes painted = s.layerPixels(1);
  const QString name = QuilloraDocument::currentDocument()->fileURL();
  ASSERT_TRUE(s.app.files.copy(first, name));
  s.store->drawingsFolderAtIndex(0)->forceRefresh();
  s.store->deleteAtIndex(s.store->drawingsFolderAtIndex(0)->getIndexOfFile(name));
  s.settle();
  ASSERT_TRUE(s.save());
  const Bytes now = s.layerPixels(1);
  EXPECT_TRUE(now && *now == *painted);
  EXPECT_EQ(packagesIn(s.folder()).size(), 2);
}

TEST(NothingLost, ADrawingThatCannotBeDeletedStaysOnTheCanvas) {
  for (const Idiom idiom : {Idiom::Tablet, Idiom::Phone}) {  // into the Trash, and for good
    SCOPED_TRACE(int(idiom));
    SmallDisk small;
    if (!small) GTEST_SKIP() << "no right to mount a disk here";
    StoreFixture s(small.path(), idiom);
    const QString package = s.drawing(1);
    const auto open = QuilloraDocument::currentDocument();
    const auto staysWhenDeleted = [&](bool isReadOnly) {
      small.setReadOnly(isReadOnly);
      s.store->deleteAtIndex(0);
      s.settle();
      s.app.loop.step(0.1);
      s.settle();
      return QuilloraDocument::currentDocument() == open;
    };
    EXPECT_TRUE(staysWhenDeleted(true));
    EXPECT_EQ(s.host->told.size(), 1);
    small.setReadOnly(false);
    s.paint(1, 2);
    EXPECT_TRUE(s.save());
    EXPECT_EQ(packagesIn(s.folder()).size(), 1);
    EXPECT_FALSE(staysWhenDeleted(false));
    EXPECT_FALSE(QFileInfo::exists(package));
  }
}

TEST(NothingLost, ADrawingInAProtectedFolderIsNotEmptied) {
  SmallDisk folder;
  StoreFixture s;
  const QString package = folder.path() + "/Quillora 0.qlk";
  const QByteArray name = QFile::encodeName(package);
  if (!folder || !QDir().mkpath(package) || ::mount("tmpfs", name.constData(), "tmpfs", 0, "size=1m") != 0)
    GTEST_SKIP() << "no right to mount a disk here";
  const auto unmount = qScopeGuard([name] { ::umount2(name.constData(), MNT_DETACH); });
  ASSERT_TRUE(Files::writeWhole(package + "/Layer~0.png", "painted"));
  folder.setReadOnly(true);  // what lies in the package could be removed all the same
  EXPECT_FALSE(s.app.files.remove(package));
  EXPECT_TRUE(QFileInfo::exists(package + "/Layer~0.png"));
}

TEST(NothingLost, ADrawingThatIsPartlyProtectedStaysWhole) {
  const QTemporaryDir home;
  StoreFixture s(home.path(), Idiom::Phone);  // there it is deleted for good
  const QString package = s.drawing(1);
  const QByteArray part = QFile::encodeName(package + "/QuickLook");
  if (::mount("tmpfs", part.constData(), "tmpfs", MS_RDONLY, "size=1m") != 0)
    GTEST_SKIP() << "no right to mount a disk here";
  const auto unmount = qScopeGuard([part] { ::umount2(part.constData(), MNT_DETACH); });
  s.store->deleteAtIndex(0);
  s.settle();
  EXPECT_EQ(s.host->told.size(), 1);
  EXPECT_TRUE(QFileInfo::exists(package + "/Layer~1.png"));
}

// What another program does to the drawing on the canvas, and where its strokes are afterwards.
TEST(NothingLost, WhateverHappensToItsPackageTheDrawingIsSaved) {
  const auto protect = [](const QString& package) {
    const QByteArray path = QFile::encodeName(package);
    if (::geteuid() != 0) return ::chmod(path.constData(), 0555) == 0;
    return ::mount(path.constData(), path.constData(), "", MS_BIND, "") == 0 &&
           ::mount("", path.constData(), "", MS_BIND | MS_REMOUNT | MS_RDONLY, "") == 0;
  };
  const QString longest = QString(250, 'x') + ".qlk";
  const struct {
    const char* what;
    std::function<bool(const QString& package)> happens;
    bool isPainted;
    QString savedAs, told;
  } cases[] = {{"it is protected", protect, true, "Quillora 0-Tablet.qlk", "protected"},
               {"it is protected, and only looked at", protect, false, "Quillora 0.qlk", ""},
               {"its files are deleted, but for a foreign one",
                [](const QString& package) {
                  return QDir(package).removeRecursively() && Files::writeWhole(package + "/Thumbs.db", "theirs");
                },
                false, "Quillora 0.qlk", ""},
               {"a file manager leaves its own file there",
                [](const QString& package) { return Files::writeWhole(package + "/Thumbs.db", "theirs"); }, true,
                "Quillora 0.qlk", ""},
               {"its long name leaves no room for another one, and it is changed",
                [&](const QString& package) {
                  const QString renamed = QFileInfo(package).path() + '/' + longest;
                  return app().files.move(package, renamed) &&
                         Files::writeWhole(renamed + "/Properties.plist", "theirs");
                },
                true, QString(244, 'x') + "-Tablet.qlk", "another program"}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    StoreFixture s;
    const QString package = s.drawing(1);
    const auto unprotect = qScopeGuard([path = QFile::encodeName(package)] {
      ::umount2(path.constData(), MNT_DETACH);
      ::chmod(path.constData(), 0755);
    });
    if (!each.happens(package)) GTEST_SKIP() << "no right to protect it";
    if (each.isPainted) s.paint(1, 2);
    const Bytes painted = s.layerPixels(1);
    ASSERT_TRUE(s.save() && s.startNew());
    EXPECT_EQ(s.host->told.size(), each.told.isEmpty() ? 0 : 1);
    EXPECT_TRUE(s.host->told.join("").contains(each.told));
    const auto read = readPackage(s.folder() + '/' + each.savedAs);
    ASSERT_TRUE(std::holds_alternative<OpenedPackage>(read));
    EXPECT_TRUE(*std::get<OpenedPackage>(read).pictures[1].pixels == *painted);
  }
}

TEST(NothingLost, ANewDrawingFindsItsFolderWhenAllAreGone) {
  StoreFixture s;
  s.drawing(1);
  ASSERT_TRUE(QDir(s.app.files.documents).removeRecursively());
  s.store->refreshFolders();
  const QString package = s.drawing(2);
  EXPECT_TRUE(package.startsWith(s.app.files.documents + '/')) << package.toStdString();
  EXPECT_TRUE(std::holds_alternative<OpenedPackage>(readPackage(package)));
}

TEST(NothingLost, WhatASaveCannotMoveOverItLeavesWhereItIs) {
  StoreFixture s;
  const QString package = s.drawing(1);
  ASSERT_TRUE(QDir().mkpath(package + "/disk"));
  const QByteArray disk = QFile::encodeName(package + "/disk");
  if (::mount("tmpfs", disk.constData(), "tmpfs", 0, "size=1m") != 0) GTEST_SKIP() << "no right to mount a disk here";
  ASSERT_TRUE(Files::writeWhole(package + "/disk/film.mov", "mine"));
  ASSERT_TRUE(s.startNew() && s.open(0));
  s.paint(1, 2);
  ASSERT_TRUE(s.save());
  restoreDrawings(s.app.files.documents);
  QString found;
  QDirIterator all(s.folder(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
  while (all.hasNext())
    if (all.next().endsWith("/film.mov")) found = all.filePath();
  EXPECT_FALSE(found.isEmpty());
  ::umount2(QFile::encodeName(QFileInfo(found).path()).constData(), MNT_DETACH);
}

TEST(NothingLost, APipeInAPackageStopsNoStart) {
  QTemporaryDir home;
  const QString package = StoreFixture(home.path()).drawing(1);
  const QString beside = QFileInfo(package).path() + "/." + QFileInfo(package).fileName() + ".created";
  for (const QString& path :
       {package + "/Layer~0.png", package + "/Layer~1.png", package + "/QuickLook/Preview.jpg", beside}) {
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(QFile::encodeName(path).constData(), 0600), 0);
  }
  StoreFixture s(home.path());
  EXPECT_TRUE(s.open(0));
  EXPECT_EQ(s.host->told.size(), 1);
}

TEST(NothingLost, DocumentsMayLieOnAnotherDisk) {
  QTemporaryDir home, otherDisk("/dev/shm/quillora-XXXXXX");
  if (!otherDisk.isValid()) GTEST_SKIP() << "no second disk here";
  ASSERT_TRUE(QFile::link(otherDisk.path(), home.filePath("documents")));
  StoreFixture s(home.path());
  ASSERT_FALSE(s.drawing(1).isEmpty());
  s.paint(1, 2);
  EXPECT_TRUE(s.save());
  EXPECT_EQ(QDir(s.folder()).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot).size(), 1);
}

TEST(NothingLost, TheLastDrawingIsFoundAfterAKillAndAMove) {
  QTemporaryDir disk;
  const QString before = disk.filePath("before"), after = disk.filePath("after");
  {
    StoreFixture s(before);
    ASSERT_FALSE(s.drawing(1).isEmpty());
    ASSERT_TRUE(s.app.files.copy(before, after));  // as a kill would leave it
  }
  ASSERT_TRUE(QDir(before).removeRecursively());
  StoreFixture s(after);
  s.store->resetCurrentDrawingIndex();
  EXPECT_EQ(s.store->currentDrawingIndex(), 0);
}

TEST(NothingLost, NoStartRemovesATrashThatHoldsDrawings) {
  StoreFixture s;
  const QString drawing = s.folder(-1) + "/Quillora 7.qlk";
  ASSERT_TRUE(QDir().mkpath(drawing));
  s.app.device.idiom = Idiom::Phone;
  QuilloraFileManager::fileManager();
  s.settle();
  EXPECT_TRUE(QFileInfo::exists(drawing));
}

TEST(NothingLost, NamesInAnotherEncodingAreSeen) {
  StoreFixture s;
  const QString package = s.drawing(1);
  const QByteArray folder = QFile::encodeName(s.app.files.documents + "/Tablet|") +
                            "B\xfc"
                            "cher";
  ASSERT_EQ(::mkdir(folder.constData(), 0755), 0);
  ASSERT_EQ(::rename(QFile::encodeName(package).constData(), (folder + "/B\xe4ume.qlk").constData()), 0);
  s.store->refreshFolders();
  const int index = s.store->indexOfFolder(s.app.files.documents + QString::fromUtf8("/Tablet|Bücher"));
  ASSERT_GE(index, 0);
  EXPECT_EQ(s.store->folderDrawings(index).value(0).path, QString::fromUtf8("Bäume.qlk"));
}

TEST(NothingLost, NoFolderGoesOutOfSight) {
  QTemporaryDir home;
  for (const char* inside : {"/Quillora 0.qlk", "/.hidden"})
    ASSERT_TRUE(QDir().mkpath(home.filePath("documents/OldPad|Work") + inside));
  StoreFixture s(home.path());
  const QString root = s.app.files.documents;
  EXPECT_TRUE(scanFolders(root, false).folders.contains(root + "/OldPad|Work")) << "hidden by an earlier device";
  for (const char* title : {"Old.qlk", "Old.VKQ"}) {
    const QString folder = makeFolder(root, folderNameFromTitle(title));
    EXPECT_TRUE(scanFolders(root, false).folders.contains(folder)) << title;
  }
}

}  // namespace
