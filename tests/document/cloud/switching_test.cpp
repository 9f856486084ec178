// Three devices switch the cloud off and on, and to another folder, while their files travel one by one. Each starts
// its application, does something and closes it again. In the end every drawing and every folder is there, and once.
// SWITCHES=100,50 in the environment tries 50 other ways, from number 100 on.

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/cloud/origins.h"
#include "document/folders/folder_names.h"
#include "services/plist.h"
#include "services/settings.h"
#include "tests/document/cloud/file_carrier.h"
#include "tests/document/store_fixture.h"
#include "tests/document/strokes.h"
#include "tests/document/trials.h"

namespace {

constexpr int kDevices = 3, kClouds = 2;

class Switching : public testing::TestWithParam<int> {
 protected:
  struct Device {
    QString name;
    QTemporaryDir home, drives[kClouds];
    int cloud = -1;              // the one that it uses
    QSet<int> onCopies;          // strokes that made others' drawings its own
    QString title = "Quillora";  // of its folder
  };

  Switching() {
    for (const char* name : {"Desk", "Loft", "Pad"}) {
      devices_.push_back(std::make_unique<Device>(name));
      Files::writeWhole(devices_.back()->home.filePath("library/Preferences/com.morvane.quillorapro.plist"),
                        writePlist(QVariantMap{{"deviceName", name}}));
    }
    for (int i = 1; i < kDevices; ++i)
      for (int cloud = 0; cloud < kClouds; ++cloud)
        carriers_.push_back(std::make_unique<FileCarrier>(devices_[size_t(i - 1)]->drives[cloud].path(),
                                                          devices_[size_t(i)]->drives[cloud].path(), chance_(),
                                                          below(4)));
  }

  int below(int count) { return int(chance_() % unsigned(std::max(1, count))); }

  void run(Device& device, const std::function<void(StoreFixture&)>& act) {
    StoreFixture s(device.home.path());
    s.settle();
    act(s);
    s.settle();
    look(s);
    s.host->told.removeAll("This drawing was changed on another device, too. Both are kept.");  // it may be true
    EXPECT_TRUE(s.host->told.isEmpty()) << device.name.toStdString() << s.host->told.join('\n').toStdString();
  }
  static void look(StoreFixture& s) {
    for (int i = 0; i < 2; ++i) cloudDrive().look(), s.settle(), s.app.loop.step(0.1), s.settle();
  }

  // --- What somebody does

  // False: drawings are still arriving in the cloud that it uses.
  bool switchTo(Device& device, int cloud, CloudFolders::Arriving arriving = CloudFolders::Arriving::HoldsUp) {
    journal_ << QString("%1 uses cloud %2").arg(device.name).arg(cloud);
    const auto switchOver = [&](StoreFixture& s) {
      const bool isDrawing = below(2) && openSome(s);
      const auto move = [&](bool on) {
        std::optional<Error> problem;
        const auto note = [&](bool, std::optional<Error> error, float) { problem = error; };
        CloudFolders::current()->MoveAllFile(on, note, arriving);
        s.settle();
        if (problem) journal_ << "  " + QString::fromStdString(problem->text);
        return !problem;
      };
      if (device.cloud >= 0 && !move(false)) return;
      if (device.cloud != cloud) device.onCopies.clear();
      device.cloud = cloud;
      EXPECT_FALSE(settings().set(kCloudFolderSetting, cloud < 0 ? QString() : device.drives[cloud].path()));
      if (cloud >= 0) EXPECT_TRUE(move(true));
      if (isDrawing) paintOnCanvas(device, s);
    };
    run(device, switchOver);
    return device.cloud == cloud;
  }

  // Opens any drawing that has arrived. It is the last stroke on it that counts.
  bool openSome(StoreFixture& s) {
    s.store->selectFolderAtIndex(below(s.store->numberOfUserFolders()));
    const int drawing = below(s.store->numberOfDrawings());
    return drawing < s.store->numberOfDrawings() && !s.store->isDrawingUbiquitous(drawing) && s.open(drawing);
  }

  void paint(Device& device, bool isNew) {
    run(device, [&](StoreFixture& s) {
      if (isNew || !openSome(s)) {
        s.store->selectFolderAtIndex(0);
        ASSERT_TRUE(s.startNew());
      }
      paintOnCanvas(device, s);
    });
  }

  void paintOnCanvas(Device& device, StoreFixture& s) {
    const int covered = strokeOf(s.layerPixels(1)), stroke = ++lastStroke_;
    const QString package = QuilloraDocument::currentDocument()->fileURL();
    const bool isCopy = !cloudDrive().contains(package) && !isOwnerPath(QFileInfo(package).path());
    Engine_SetLayerBaseRawData(1, pixelsOf(stroke, s.host->size.toSize()), {});
    s.host->display();
    QuilloraDocument::currentDocument()->modifiedLayers.insert(1);
    ASSERT_TRUE(s.save());
    if (!isCopy || device.onCopies.contains(covered)) covered_ << covered;
    if (isCopy && !device.onCopies.contains(covered)) copied_ << covered;
    if (isCopy) device.onCopies << stroke;
    under_[stroke] = covered;
    note(device, QString("paints %1 over %2").arg(stroke).arg(covered));
  }

  void chooseColor(Device& device) {
    run(device, [&](StoreFixture& s) {
      if (!openSome(s)) return;
      drawingOnCanvas().color0 = QColor(below(256), 0, 0);
      EXPECT_TRUE(s.save());
      note(device, "takes another colour");
    });
  }

  // Somebody else may have a copy of it, as it is or was: then that stays. Of a version that two devices bring back at
  // this moment only those files go that have met, and nobody may have the others any more.
  void deleteSome(Device& device) {
    run(device, [&](StoreFixture& s) {
      if (!openSome(s)) return;
      const int deleted = strokeOf(s.layerPixels(1));
      for (int stroke = deleted; stroke; stroke = under_[stroke]) deleted_ << stroke;
      const auto document = QuilloraDocument::currentDocument();
      const auto origin = originOf(document->fileURL());
      for (const QString& id : origin ? origin->version.lineage.ids : document->lineage.ids) deletedVersions_ << id;
      note(device, QString("deletes %1").arg(deleted));
      s.store->deleteAtIndex(s.store->currentDrawingIndex());
    });
  }

  void renameFolder(Device& device) {
    const QString title = "Name" + QString::number(++lastTitle_);
    run(device, [&](StoreFixture& s) {
      const auto find = [&](const QString& sought) {
        for (int i = 0; i < s.store->numberOfUserFolders(); ++i)
          if (s.store->folderOwnerAtIndex(i) == device.name && s.store->folderTitleAtIndex(i) == sought) return i;
        return -1;
      };
      if (const int folder = find(device.title); folder >= 0) ASSERT_TRUE(s.store->setFolderTitle(title, folder));
      s.settle();
      look(s);
      if (find(title) >= 0) device.title = title;
      s.host->told.removeAll("The folder couldn't be renamed.");  // something is arriving there
      note(device, "calls its folder " + device.title);
    });
  }

  void note(const Device& device, const QString& event) {
    const auto open = QuilloraDocument::currentDocument();
    journal_ << device.name + ' ' + event + (open ? " in " + open->fileURL().section('/', -3) : QString());
  }

  void carry(int files) {
    for (; files > 0; --files) carriers_[size_t(below(int(carriers_.size())))]->carryOne();
  }

  bool carryAll() {
    bool some = false;
    for (bool more = true; more; some = some || more) {
      more = false;
      for (const auto& carrier : carriers_) more = !carrier->carryOne().isEmpty() || more;
    }
    return some;
  }

  void meet(int cloud) {
    journal_ << "--- they meet";
    for (int quiet = 0, turns = 0; quiet < 2; ++turns) {
      ASSERT_LT(turns, 20) << "they never come to rest";
      bool some = carryAll();
      for (const auto& device : devices_)
        if (device->cloud == cloud) {
          run(*device, [](StoreFixture&) {});
        } else {
          some = true;
          if (!switchTo(*device, cloud) && !carryAll())  // what hasn't arrived by now never will
            EXPECT_TRUE(switchTo(*device, cloud, CloudFolders::Arriving::StaysThere));
          if (isInStep_) carryAll();
        }
      quiet = some ? 0 : quiet + 1;
    }
  }

  // --- What is there then

  void judge(int cloud) {
    QMap<int, QStringList> found;
    QStringList folders, roots{devices_[0]->drives[cloud].path()};
    for (const auto& device : devices_) roots << device->home.filePath("documents");
    for (const QString& root : roots)
      for (QDirIterator all(root, {"*.qlk"}, QDir::Dirs, QDirIterator::Subdirectories); all.hasNext();) {
        const QString package = all.next(), folder = package.section('/', -2, -2);
        if (isTrashName(folder)) continue;
        if (strokeIn(package) == kStillArriving) {  // a deleted one's directories
          const PackageVersions rest = readVersions(package);
          for (const Version& head : rest.heads)
            EXPECT_TRUE(deletedVersions_.contains(head.lineage.id())) << package.toStdString() << " never arrives";
          for (const QString& id : rest.strays)
            EXPECT_TRUE(deletedVersions_.contains(id)) << package.toStdString() << " never arrives";
          continue;
        }
        found[strokeIn(package)] << package;
        if (!folders.contains(folder)) folders << folder;
      }
    // Whoever paints on a copy at home has a drawing of its own; the other one may be left where nobody is any more.
    QSet<int> left;
    for (QDirIterator all(devices_[0]->drives[1 - cloud].path(), {"*.qlk"}, QDir::Dirs, QDirIterator::Subdirectories);
         all.hasNext();)
      if (int stroke = strokeIn(all.next()); copied_.contains(stroke))
        for (; stroke > 0; stroke = under_[stroke]) left << stroke;
    for (int stroke = 1; stroke <= lastStroke_; ++stroke) {
      const qsizetype expected = covered_.contains(stroke) ? 0 : 1, there = found[stroke].size();
      EXPECT_TRUE(there == expected || (there <= 1 && (deleted_.contains(stroke) || left.contains(stroke))))
          << there << " drawings show stroke " << stroke << "\n  " << found[stroke].join("\n  ").toStdString();
    }
    for (const QString& folder : folders)
      for (const auto& device : devices_)
        if (device->name == ownerOfFolderName(folder))
          EXPECT_EQ(titleOfFolderName(folder), device->title) << folder.toStdString();
  }

  std::mt19937 chance_{unsigned(GetParam())};
  const bool isInStep_ = GetParam() % 2;  // whatever one does arrives before the next one does something
  std::vector<std::unique_ptr<Device>> devices_;
  std::vector<std::unique_ptr<FileCarrier>> carriers_;
  int lastStroke_ = 0, lastTitle_ = 0;
  QMap<int, int> under_;  // what each stroke covers
  QSet<int> covered_, deleted_, copied_;
  QSet<QString> deletedVersions_;
  QStringList journal_;
};

}  // namespace

TEST_P(Switching, LosesNothingAndDoublesNothing) {
  for (const auto& device : devices_) paint(*device, true), paint(*device, true);
  meet(0);
  for (int round = 0; round < 3 && !HasFailure(); ++round) {
    for (int i = 0; i < 8; ++i) {
      Device& device = *devices_[size_t(below(kDevices))];
      switch (below(12)) {
        case 0:
          deleteSome(device);
          break;
        case 1:
          chooseColor(device);
          break;
        case 2:
        case 3:
        case 4:
          paint(device, below(3) == 0);
          break;
        case 5:
        case 6:
          if (isInStep_) renameFolder(device);
          break;
        default:
          switchTo(device, below(kClouds + 1) - 1);
      }
      if (isInStep_)
        carryAll();
      else
        carry(below(3) * below(100));
    }
    const int cloud = below(kClouds);
    meet(cloud);
    judge(cloud);
  }
  if (HasFailure()) std::cout << journal_.join('\n').toStdString() << std::endl;
}

INSTANTIATE_TEST_SUITE_P(, Switching, testing::ValuesIn(trials("SWITCHES", 2)));
