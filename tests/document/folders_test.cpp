#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QThread>

#include "document/cloud/cloud_transfer.h"
#include "document/folders/folder_names.h"
#include "document/store/launch_check.h"
#include "services/info_settings.h"
#include "services/plist.h"
#include "tests/document/small_disk.h"
#include "tests/document/store_fixture.h"
#include "tests/document/wastebasket.h"

namespace {

QStringList foldersOnDisk(StoreFixture& s) {
  return QDir(s.app.files.documents).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name);
}

QStringList titles(StoreFixture& s) {
  QStringList result;
  for (int i = 0; i < s.store->numberOfUserFolders(); ++i) result.append(s.store->folderTitleAtIndex(i));
  return result;
}

bool makeFolder(StoreFixture& s, const QString& title) {
  return s.store->createFolderWithTitleBackgroundPatternIndex(title, 1, 1);
}

}  // namespace

TEST(Folders, ATitleNeverBecomesAPathOrAReservedName) {
  struct Case {
    QString title, directory;  // none: refused
  } cases[] = {{"Notebook", "Tablet|Notebook"},
               {"a|b", "Tablet|a|b"},
               {"Trash", "Tablet| Trash"},
               {"Trashy novels", "Tablet| Trashy novels"},
               {".Trash", "Tablet| .Trash"},
               {"x~pkg", "Tablet|x~pkg "},
               {"x/../../y", {}},
               {"/etc", {}},
               {".", {}},
               {"..", {}},
               {"", {}},
               {"  ", {}},
               {"a\nb", {}},
               {QString("a") + QChar(0), {}},
               {QString(300, 'x'), {}},
               {QString(90, QChar(0x4e00)), {}}};  // 270 bytes
  for (const Case& c : cases) {
    SCOPED_TRACE(c.title.toStdString());
    StoreFixture s;
    QStringList before = foldersOnDisk(s);
    EXPECT_EQ(makeFolder(s, c.title), !c.directory.isEmpty());
    EXPECT_EQ(s.store->setFolderTitle(c.title, s.store->numberOfUserFolders() - 1), !c.directory.isEmpty());
    if (c.directory.isEmpty()) {
      EXPECT_EQ(foldersOnDisk(s), before);
      EXPECT_EQ(s.host->told.size(), 2);
    } else {
      EXPECT_EQ(foldersOnDisk(s), QStringList({c.directory, c.directory + " 1"}));
      EXPECT_EQ(s.store->numberOfUserFolders(), 2) << "it stays in the list";
    }
  }
}

TEST(Folders, NewOnesComeFirstAndTheOpenOneStaysOpen) {
  StoreFixture s;
  s.drawing(1);
  ASSERT_TRUE(makeFolder(s, "Notebook"));
  ASSERT_TRUE(makeFolder(s, "Notebook"));
  EXPECT_EQ(titles(s), QStringList({"Notebook 1", "Notebook", "Quillora"}));
  EXPECT_EQ(s.store->currentFolderIndex(), 2);
  EXPECT_EQ(s.store->numberOfDrawings(), 1);

  s.store->deleteFolderAtIndex(0);
  s.settle();
  EXPECT_EQ(s.store->currentFolderIndex(), 1);
  s.store->deleteFolderAtIndex(1);
  s.settle();
  EXPECT_EQ(titles(s), QStringList("Notebook"));
  EXPECT_EQ(s.store->currentFolderIndex(), 0);
  EXPECT_EQ(s.store->numberOfDrawingsInFolder(-1), 1) << "its drawing is in the Trash";

  s.paint(1, 5);
  ASSERT_TRUE(s.save());
  EXPECT_EQ(titles(s), QStringList("Notebook")) << "a later save doesn't bring the folder back";
  EXPECT_EQ(s.store->numberOfDrawings(), 1);

  s.store->deleteFolderAtIndex(0);
  s.settle();
  EXPECT_EQ(titles(s), QStringList("Quillora")) << "there is always a folder to draw in";
  EXPECT_EQ(QFileInfo(s.drawing(2)).path(), s.folder());
}

TEST(Folders, WithADrawingThatCannotMoveIsKept) {
  StoreFixture s;
  ASSERT_TRUE(makeFolder(s, "Old"));
  QString nested = s.folder(0) + "/deeper/Quillora 1.qlk";
  ASSERT_TRUE(QDir().mkpath(nested));
  bool deleted = true;
  s.store->deleteFolderAtIndex(0, [&](bool done) { deleted = done; });
  s.settle();
  EXPECT_FALSE(deleted);
  EXPECT_TRUE(QFileInfo::exists(nested));
  EXPECT_EQ(s.host->told.size(), 1);
}

TEST(Folders, WithALinkToAProtectedDrawingIsDeleted) {
  SmallDisk disk;
  if (!disk) GTEST_SKIP() << "no right to mount a disk here";
  const QTemporaryDir home;
  StoreFixture s(home.path(), Idiom::Phone);  // there it is deleted for good
  ASSERT_TRUE(makeFolder(s, "Old") && QFile::link(disk.path(), s.folder(0) + "/Quillora 1.qlk"));
  disk.setReadOnly(true);
  s.store->deleteFolderAtIndex(0);
  s.settle();
  EXPECT_EQ(titles(s), QStringList("Quillora"));
  EXPECT_EQ(s.host->told, QStringList());
}

TEST(Folders, WhatSomebodyKeptBesideTheDrawingsIsNotLostWithThem) {
  const Wastebasket wastebasket;
  StoreFixture s(wastebasket.home.filePath("quillora"));
  ASSERT_TRUE(makeFolder(s, "Garden"));
  for (const char* file : {"/photos/rose.jpg", "/Gone.qlk/Thumbs.db"})
    ASSERT_TRUE(Files::writeWhole(s.folder(0) + file, "mine"));
  const QString name = QFileInfo(s.folder(0)).fileName();
  s.store->deleteFolderAtIndex(0);
  s.settle();
  EXPECT_FALSE(foldersOnDisk(s).contains(name));
  for (const char* file : {"/photos/rose.jpg", "/Gone.qlk/Thumbs.db"})
    EXPECT_TRUE(QFileInfo::exists(wastebasket.at(name + file))) << file;

  const QString inCloud = wastebasket.home.filePath("cloud/Tablet|Meadow");
  ASSERT_TRUE(Files::writeWhole(inCloud + "/rose.jpg", "mine"));
  EXPECT_TRUE(removeEmptyCloudFolder(inCloud));
  EXPECT_FALSE(QFileInfo::exists(inCloud));
  EXPECT_TRUE(QFileInfo::exists(wastebasket.at("Tablet|Meadow/rose.jpg")));
}

TEST(Folders, DrawingsOfOneNumberMeet) {
  StoreFixture s;
  s.drawing(1);
  ASSERT_TRUE(makeFolder(s, "Other"));
  s.store->selectFolderAtIndex(0);
  QString other = s.drawing(2), package = s.folder(0) + "/Quillora 0.qlk";
  EXPECT_EQ(QFileInfo(other).fileName(), "Quillora 1.qlk") << "in the Trash they would replace each other";
  ASSERT_TRUE(s.app.files.move(other, package));  // but other programs count as they like
  s.store->drawingsFolderAtIndex(0)->forceRefresh();
  QByteArray moved = contentOf(package);
  ASSERT_TRUE(s.startNew());
  s.store->moveDrawingsAtIndices({0, 7}, 1);
  s.settle();
  EXPECT_EQ(packagesIn(s.folder(1)), QStringList({"Quillora 0.qlk", "Quillora 1.qlk"}));
  EXPECT_EQ(contentOf(s.folder(1) + "/Quillora 1.qlk"), moved);
  EXPECT_TRUE(packagesIn(s.folder(0)).isEmpty());
}

TEST(Trash, KeepsWhatIsDeletedWithItsLastStrokes) {
  StoreFixture s;
  for (int seed : {1, 2, 3}) s.drawing(seed);
  s.paint(1, 9);  // of the open drawing, not saved yet
  s.store->deleteAtIndices({0, 2, 5});
  s.settle();
  EXPECT_EQ(packagesIn(s.folder()), QStringList("Quillora 1.qlk"));
  EXPECT_EQ(packagesIn(s.folder(-1)), QStringList({"Quillora 0.qlk", "Quillora 2.qlk"}));
  auto read = readPackage(s.folder(-1) + "/Quillora 2.qlk");
  EXPECT_TRUE(*std::get<OpenedPackage>(read).pictures[1].pixels == *StoreFixture::pixels({64, 48}, 9));

  // What is painted now belongs to a new drawing, whose number is free in the Trash, too.
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), s.folder() + "/Quillora 3.qlk");

  s.store->selectFolderAtIndex(-1);
  s.store->moveDrawingAtIndex(0, 0);
  s.settle();
  EXPECT_EQ(packagesIn(s.folder()), QStringList({"Quillora 0.qlk", "Quillora 1.qlk"})) << "taken out again";

  s.store->emptyTrashFolder();
  s.settle();
  EXPECT_TRUE(packagesIn(s.folder(-1)).isEmpty());
  EXPECT_EQ(packagesIn(s.folder()), QStringList({"Quillora 0.qlk", "Quillora 1.qlk"}));
}

TEST(Trash, WhatAnotherProgramHasJustDeletedIsNoFailure) {
  StoreFixture s;
  for (int seed : {1, 2, 3, 4}) s.drawing(seed);
  s.store->deleteAtIndices({0, 1});
  s.settle();
  for (const int folder : {-1, 0}) {
    s.store->selectFolderAtIndex(folder);
    ASSERT_EQ(s.store->numberOfDrawings(), 2);
    ASSERT_TRUE(QDir(s.folder(folder) + '/' + packagesIn(s.folder(folder))[0]).removeRecursively());
    std::optional<bool> deleted;
    s.store->deleteAtIndices({0, 1}, folder, [&](bool all) { deleted = all; });
    s.settle();
    EXPECT_EQ(deleted, true) << folder;
    EXPECT_EQ(s.host->told, QStringList()) << folder;
  }
}

TEST(Trash, ADrawingDeletedForGoodIsNotBroughtBackByALaterSave) {
  StoreFixture s;
  s.app.device.idiom = Idiom::Phone;
  QString package = s.drawing(1);
  s.paint(1, 2);
  s.store->deleteAtIndex(0);
  s.store->saveWithSynchronization(false);
  s.settle();
  EXPECT_FALSE(QFileInfo::exists(package) && std::get<OpenedPackage>(readPackage(package)).pictures[1].pixels);
  ASSERT_TRUE(QuilloraDocument::currentDocument());
  EXPECT_TRUE(QuilloraDocument::currentDocument()->modifiedLayers.empty());
}

TEST(Drawings, CopiesStandBehindTheirOriginalAndTurnsAreKept) {
  StoreFixture s;
  QString first = s.drawing(1);
  s.drawing(2);
  s.store->copyElementAtIndex(0, 1);
  s.settle();
  DrawingEntries entries = s.store->folderDrawings(0);
  ASSERT_EQ(entries.size(), 3);
  EXPECT_EQ(entries[1].path, "Quillora 2.qlk");
  EXPECT_EQ(contentOf(s.folder() + "/Quillora 2.qlk"), contentOf(first));
  EXPECT_EQ(entries[1].size, QSizeF(64, 48));

  s.store->rotateElementAtIndex(2, Orientation::Anticlockwise);  // the open one
  EXPECT_EQ(s.store->fileDescriptorAtIndex(2).orientation, Orientation::Anticlockwise);
  EXPECT_EQ(s.store->orientedAttachmentAtIndex(2).size(), QSize(48, 64));
  s.paint(1, 5);
  ASSERT_TRUE(s.save());
  EXPECT_EQ(s.store->fileDescriptorAtIndex(2).orientation, Orientation::Anticlockwise);
  EXPECT_EQ(s.store->numberOfDrawings(), 3) << "turning isn't a change by another program";
}

TEST(Drawings, OfTheOlderKindAreTrashedWhole) {
  StoreFixture s;
  QString package = s.drawing(1), older = s.folder() + "/Old.vkq";
  ASSERT_TRUE(s.app.files.copy(package, older));
  QByteArray content = contentOf(older);
  s.store->drawingsFolderAtIndex(0)->forceRefresh();
  ASSERT_EQ(s.store->numberOfDrawings(), 2);
  s.store->deleteAtIndices({0, 1});
  s.settle();
  EXPECT_EQ(contentOf(s.folder(-1) + "/Old.vkq"), content);
}

TEST(Drawings, TheLastOneIsFoundAfterARestart) {
  QTemporaryDir home;
  QString package;
  {
    StoreFixture s(home.path());
    makeFolder(s, "Other");
    s.drawing(1);
    s.drawing(2);
    s.open(0);
    ASSERT_TRUE(s.store->setCurrentFolderTitle("Renamed"));
    s.settle();
    package = QuilloraDocument::currentDocument()->fileURL();
    ASSERT_TRUE(package.contains("|Renamed/"));
  }
  StoreFixture s(home.path());
  s.store->resetCurrentDrawingIndex();
  EXPECT_EQ(s.store->URLAtIndex(s.store->currentDrawingIndex()), package);
}

void keepTheirOrder(StoreFixture& s) {
  for (int seed : {1, 2, 3}) s.drawing(seed);
  ASSERT_TRUE(s.open(0));
  s.paint(1, 8);
  ASSERT_TRUE(s.save());
  EXPECT_EQ(s.store->currentDrawingIndex(), 0);
  s.store->setFolderSortingValue(0, 1);
  EXPECT_EQ(s.store->currentDrawingIndex(), 2) << "by modification date";
  s.store->setFolderTitle("Renamed", 0);
  EXPECT_EQ(QuilloraFileManager::fileManager()->getFolderSortingValue(0), 1) << "at the next start, too";
}

TEST(Drawings, KeepTheirOrderWhenSaved) {
  StoreFixture s;
  keepTheirOrder(s);
}

TEST(Drawings, KeepTheirOrderOnADiskWithoutAttributes) {
  const SmallDisk disk("ramfs");
  if (!disk) GTEST_SKIP() << "no right to mount a disk here";
  StoreFixture s(disk.path());
  keepTheirOrder(s);
  EXPECT_EQ(QDir(s.folder()).entryList({".*.part*"}, QDir::AllEntries | QDir::Hidden), QStringList());
  ASSERT_TRUE(s.app.files.copyForOthers(s.store->URLAtIndex(0), disk.path() + "/For others.qlk"));
  EXPECT_EQ(QDir(disk.path()).entryList({".*"}, QDir::Files | QDir::Hidden), QStringList());
}

TEST(Folders, ShowWhatOtherProgramsDo) {
  StoreFixture s;
  int refreshed = 0, changed = 0;
  auto observer = make<Object>();
  s.app.notices.observe(kCommonFileManagerRefreshNotification, observer.get(), "", [&](auto&) { ++refreshed; });
  s.store->foldersChanged.connect(observer.get(), "", [&] { ++changed; });
  QString package = s.drawing(1);
  EXPECT_EQ(s.store->numberOfDrawings(), 1);
  auto untilSeen = [&](auto seen) {
    for (int i = 0; i < 200 && !seen(); ++i) {
      QThread::msleep(5);
      QCoreApplication::processEvents();
      s.settle();
    }
    return seen();
  };
  refreshed = 0;
  for (int n = 10; n < 15; ++n) ASSERT_TRUE(s.app.files.copy(package, s.folder() + "/" + drawingName(n)));
  EXPECT_TRUE(untilSeen([&] { return refreshed > 0 && s.store->numberOfDrawings() == 6; }));
  QString slow = s.folder() + "/Quillora 20.qlk";  // copied file by file
  ASSERT_TRUE(QDir().mkdir(slow));
  EXPECT_TRUE(untilSeen([&] { return s.store->numberOfDrawings() == 7; }));
  refreshed = 0;
  ASSERT_TRUE(QFile::copy(package + "/Properties.plist", slow + "/Properties.plist"));
  ASSERT_TRUE(QDir().mkdir(slow + "/QuickLook"));
  ASSERT_TRUE(QFile::copy(package + "/QuickLook/Thumbnail.png", slow + "/QuickLook/Thumbnail.png"));
  s.app.loop.step(3);
  EXPECT_EQ(refreshed, 1) << "its picture can be shown now";
  s.store->numberOfDrawings();
  s.app.loop.step(30);
  EXPECT_EQ(refreshed, 1) << "nobody goes on looking";
  ASSERT_TRUE(QDir().mkdir(s.app.files.documents + "/Tablet|From outside"));
  EXPECT_TRUE(untilSeen([&] { return changed > 0 && s.store->numberOfUserFolders() == 2; }));

  const QString documents = s.app.files.documents, backup = documents + " backup";
  ASSERT_TRUE(s.app.files.copy(documents, backup) && QDir(documents).removeRecursively());
  ASSERT_TRUE(s.app.files.copy(backup, documents));
  QCoreApplication::processEvents();
  s.store->refreshFolders();
  s.store->refreshCurrentFolderWithCompletion({});
  const int before = s.store->numberOfDrawings();
  ASSERT_TRUE(s.app.files.copy(package, s.store->currentFolderPath() + "/" + drawingName(30)));
  EXPECT_TRUE(untilSeen([&] { return s.store->numberOfDrawings() == before + 1; }));
  ASSERT_TRUE(QDir().mkdir(documents + "/Tablet|From outside again"));
  EXPECT_TRUE(untilSeen([&] { return s.store->numberOfUserFolders() == 3; }));
  changed = 0;
  ASSERT_TRUE(QDir().mkdir(documents + "/Ann|Trip"));
  EXPECT_FALSE(untilSeen([&] { return changed > 0; })) << "another device's folder without a drawing";
  ASSERT_TRUE(s.app.files.copy(package, documents + "/Ann|Trip/Quillora 1.qlk"));
  s.app.loop.step(3);
  EXPECT_EQ(s.store->numberOfUserFolders(), 4);

  ASSERT_TRUE(QDir(documents).removeRecursively());
  EXPECT_TRUE(untilSeen([&] { return s.store->numberOfUserFolders() == 0; }));
  ASSERT_TRUE(QDir().rename(backup, documents));
  s.app.loop.step(3);
  EXPECT_EQ(s.store->numberOfUserFolders(), 2) << "nobody has opened the gallery again";
}

TEST(Folders, OrderOwnersAndMarkers) {
  StoreFixture s;
  QString root = s.app.files.documents;
  auto folder = [&](const QString& name, int age, bool drawing = true) {
    QDir().mkpath(root + '/' + name + (drawing ? "/Quillora 1.qlk" : ""));
    s.app.files.setCreated(root + '/' + name, QDateTime(QDate(2020, 1, 20 - age), QTime(0, 0)));
  };
  folder("Tablet|Old", 9, false);
  folder("Tablet|New", 1);
  folder("Zoe|A Tablet", 0);
  folder("Ann|Old", 5);
  folder("Ann|New", 2);
  folder("Ann|Empty", 2, false);
  folder("Ann|Hidden", 2);
  QDir().mkdir(root + "/Ann|Hidden/.hidden");
  folder("No owner", 0);
  for (const char* name : {"Fenwyn", "Pimm", "Trash", "Ann|Trash", "x~pkg"}) folder(name, 0);
  folder("My.Pad|Sketches", 3);
  folder("activities", 0, false);
  s.store->refreshFolders();
  QStringList names;
  for (int i = 0; i < s.store->numberOfFolders(); ++i) names.append(s.store->folderName(i));
  names.removeAll("Tablet|Quillora");
  EXPECT_EQ(names, QStringList({"Tablet|New", "Tablet|Old", "Ann|New", "Ann|Old", "MyPad|Sketches", "Zoe|A Tablet",
                                "No owner", "activities"}));
  EXPECT_FALSE(s.store->isFolderProprietaryAtIndex(names.indexOf("Zoe|A Tablet") + 1)) << "the title isn't the owner";
}

TEST(Folders, TheOpenOneAnswersForItself) {
  StoreFixture s;
  const QString root = s.app.files.documents;
  ASSERT_TRUE(makeFolder(s, "Garden"));
  for (const char* name : {"/Ann|Trip/Quillora 1.qlk", "/activities"}) QDir().mkpath(root + name);
  s.store->refreshFolders();
  s.store->selectFolderAtIndex(0);
  const QColor moss(0x1a, 0x2b, 0x3c);
  s.store->setCurrentFolderBackgroundColor(moss);
  s.store->setCurrentFolderModel(2);
  s.store->setCurrentFolderHidden(true);

  const struct {
    QString title, owner;
    int model;
    QBrush color;
    bool hidden, own;
  } cases[] = {{"Garden", "Tablet", 2, moss, true, true},
               {"Quillora", "Tablet", 1, {}, false, true},
               {"Trip", "Ann", 1, {}, false, false},
               {"Activities", "", 1, QColor(Qt::black), false, false}};
  int index = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.title.toStdString());
    s.store->selectFolderAtIndex(index++);
    EXPECT_EQ(s.store->currentFolderTitle(), each.title);
    EXPECT_EQ(s.store->currentFolderOwner(), each.owner);
    EXPECT_EQ(s.store->currentFolderModel(), each.model);
    EXPECT_EQ(s.store->currentFolderBackgroundColor(), each.color);
    EXPECT_EQ(s.store->isCurrentFolderHidden(), each.hidden);
    EXPECT_EQ(s.store->isCurrentFolderProprietary(), each.own);
  }
  s.store->selectFolderAtIndex(0);
  s.store->setCurrentFolderHidden(false);
  EXPECT_FALSE(s.store->isCurrentFolderHidden());
  EXPECT_TRUE(s.host->told.isEmpty());
}

TEST(Folders, KindsFollowTheIndex) {
  StoreFixture s;
  QuilloraInfoSettings::shared().enableColoringBooks = true;
  auto information = [&] { return make<QuilloraFolder>(QVariantMap()); };
  for (FolderKind kind : {FolderKind::Tools, FolderKind::Tutorial}) s.store->setFolderRecord(kind, information());
  for (const char* title : {"a", "b", "c"}) makeFolder(s, title);
  QStringList kinds;
  for (int i = -1; i <= 8; ++i) kinds.append(s.store->folderType(i));
  EXPECT_EQ(kinds, QStringList({"trash", "user", "user", "user", "user", "coloringBook", "coloringBook", "tutorial",
                                "communication", ""}));
  EXPECT_EQ(s.store->numberOfFolders(), 8);
  EXPECT_EQ(s.store->numberOfDrawingsInFolder(4), 2);
  EXPECT_TRUE(s.store->folderPath(6).isEmpty()) << "no text that a file operation could take for a path";
  s.store->selectFolderAtIndex(6);
  EXPECT_EQ(s.app.defaults.integerForKey("DrawingPimmLoadedFolderIndex"), 6);
  s.store->selectFolderAtIndex(7);
  EXPECT_EQ(s.app.defaults.integerForKey("DrawingPimmLoadedFolderIndex"), 6);
  s.store->selectFolderAtIndex(8);
  EXPECT_EQ(s.store->currentFolderIndex(), 7);

  s.store->selectFolderAtIndex(5);
  s.store->setFolderRecord(FolderKind::Community, information());
  EXPECT_EQ(s.store->folderKind(4), FolderKind::Community);
  EXPECT_EQ(s.store->currentFolderIndex(), 6) << "the second colouring book stays the open folder";
}

TEST(Covers, TheNameTellsWhatTheFolderWears) {
  StoreFixture s;
  s.drawing(1);
  ASSERT_TRUE(s.store->createFolderWithTitleBackgroundColorIndex("Garden", 1, 3));
  s.store->selectFolderAtIndex(0);
  EXPECT_EQ(s.store->currentFolderBackgroundColorIndex(), 3);
  s.store->setCurrentFolderModel(2);
  s.store->setFolderBackgroundColor(QColor(0x1a, 0x2b, 0x3c), 0);
  EXPECT_EQ(s.store->currentFolderBackgroundColorIndex(), NotFound);
  EXPECT_EQ(s.store->folderBackgroundColorAtIndex(0), QColor(0x1a, 0x2b, 0x3c));
  s.store->setCurrentFolderBackgroundPatternIndex(2);
  EXPECT_EQ(s.store->folderBackgroundColorAtIndex(0).textureImage().size(),
            createFolderBackgroundImageWithPatternIndex(2).image.size());
  s.store->setFolderBackgroundColor(QColor(0x1a, 0x2b, 0x3c), 0);
  EXPECT_EQ(s.store->folderModelAtIndex(0), 2);
  QStringList covers = QDir(s.folder()).entryList({".folder*"}, QDir::Files | QDir::Hidden);
  ASSERT_EQ(covers.size(), 1);
  EXPECT_TRUE(covers[0].contains("-hex-1a2b3c") && covers[0].contains("-model-2") && covers[0].contains("-UID-"));

  const QString taken = s.folder() + '/' + QString(covers[0]).replace("-model-2", "-model-3");
  ASSERT_TRUE(QDir().mkpath(taken));
  s.store->setCurrentFolderModel(3);
  EXPECT_EQ(s.host->told, QStringList{"The cover couldn't be changed."});
  EXPECT_EQ(s.store->folderModelAtIndex(0), 2);

  s.store->selectFolderAtIndex(1);
  s.store->setCurrentFolderBackgroundUserDrawingIndex(0);
  EXPECT_EQ(s.store->currentFolderBackgroundUserDrawingIndex(), NotFound);
  s.store->setCurrentFolderBackgroundUserDrawingIndex(1);
  EXPECT_EQ(s.store->currentFolderBackgroundUserDrawingIndex(), 1);
  EXPECT_FALSE(s.store->visualForFolderAtIndex(1).tile);
  EXPECT_EQ(CoverFile::propertiesOfName(".folder-model-2-color-3-odd.png"),
            (QMap<QString, QString>{{"model", "2"}, {"color", "3"}}));
}

TEST(Covers, AreWaitedForWhileTheyAreBeingCopied) {
  StoreFixture s;
  const auto folder = s.store->drawingsFolderAtIndex(0);
  for (double comes : {0.0, 1.7, 5.0}) {
    SCOPED_TRACE(comes);
    QFile::remove(folder->cover().path());
    QList<QSize> shown;
    folder->loadBackgroundImage([&](const QImage& image) { shown << image.size(); });
    s.app.loop.step(comes);
    ASSERT_TRUE(folder->cover().setFolderVisualImage(QImage(8, 6, QImage::Format_RGB32), "color__1"));
    s.app.loop.step(5);
    EXPECT_EQ(shown, QList<QSize>{comes < 2 ? QSize(8, 6) : QSize(0, 0)});
  }
}

TEST(LaunchCheck, BringsOlderDrawingsAndFoldersAlong) {
  QTemporaryDir home;
  auto package = [](const QString& path) {
    Files::writeWhole(path + "/Properties.plist", writePlist(QVariantMap{{"Version", "1.0"}}));
  };
  {
    App app({.home = home.path()});
    Scope scope(app);
    QString root = app.files.documents;
    Files::writeWhole(root + "/colors.plist", "palettes");
    package(root + "/Quillora 1.qlk");
    package(root + "/Folder-2-1-My_trip/Quillora 4.qlk");
    Files::writeWhole(root + "/Folder-2-1-My_trip/Folder-visual-pattern-4.png", "picture");
    package(root + "/Folder-3-1-A-b/Quillora 1.qlk");
    Files::writeWhole(root + "/Folder-2-1-My_trip/folder.plist",
                      writePlist(QVariantList{QVariantMap{{"Path", "Quillora 4.qlk"}, {"Orientation", 2}},
                                              QVariantMap{{"Path", "../Quillora 1.qlk"}, {"Orientation", 3}}}));
    QStringList reports;
    bool done = false;
    checkFileSystemForRootFolderWithProgress(
        [&](int n, int total) { reports.append(QString("%1/%2").arg(n).arg(total)); },
        [&](const FolderCheck& found) { done = found.allUpdated; });
    app.loop.settle();
    EXPECT_TRUE(done);
    EXPECT_EQ(reports, QStringList({"0/1", "1/1"}));
    EXPECT_TRUE(QFileInfo::exists(root + "/colors.plist"));
  }
  StoreFixture s(home.path());
  QStringList found = titles(s);
  found.sort();
  EXPECT_EQ(found, QStringList({"A-b", "My trip", "Quillora"}));
  int trip = int(titles(s).indexOf("My trip"));
  s.store->selectFolderAtIndex(trip);
  EXPECT_EQ(s.store->currentFolderBackgroundPatternIndex(), 4);
  EXPECT_EQ(s.store->folderModelAtIndex(trip), 2);
  EXPECT_EQ(s.store->fileDescriptorAtIndex(0).orientation, Orientation::Clockwise);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(s.store->numberOfDrawingsInFolder(i), 1);
}

TEST(LaunchCheck, ConvertsTheOldestFolderList) {
  QTemporaryDir home;
  {
    App app({.home = home.path()});
    QString root = app.files.documents;
    QVariantList folders;
    for (const char* uuid : {"A1", "B2", "../outside"}) {
      QDir().mkpath(root + '/' + uuid + "/Quillora 1.qlk");
      folders.append(QVariantMap{{"type", "user"},
                                 {"UUID", uuid},
                                 {"title", "Work/home"},
                                 {"backgroundModel", 3},
                                 {"backgroundType", "color"},
                                 {"backgroundValue", 2}});
    }
    Files::writeWhole(root + "/folders.plist", writePlist(QVariantMap{{"folders", folders}}));
  }
  StoreFixture s(home.path());
  QStringList found = titles(s);
  found.sort();
  EXPECT_EQ(found, QStringList({"Workhome", "Workhome 2"}));
  EXPECT_EQ(s.store->currentFolderBackgroundColorIndex(), 2);
  EXPECT_EQ(s.store->folderModelAtIndex(0), 3);
  EXPECT_TRUE(QFileInfo::exists(home.path() + "/outside"));
  EXPECT_FALSE(QFileInfo::exists(s.app.files.documents + "/folders.plist"));
}
