#include "document/cloud/cloud_drive.h"

#include <QDir>
#include <QFileInfo>

#include "document/store/folder_names.h"
#include "services/app.h"
#include "services/settings.h"

namespace {
constexpr double kWatchSeconds = 3, kWaitSeconds = 0.5;
}

CloudDrive& cloudDrive() { return app().shared<CloudDrive>(); }

CloudDrive::CloudDrive() : used_(app().defaults.boolForKey(kUseCloudKey)) {
  readSetting();
  settings().changed.connect(this, "cloud", [this](const QString& key) {
    if (key != kCloudFolderSetting) return;
    readSetting();
    look();
  });
}

void CloudDrive::readSetting() {
  const QString folder = settings().text(kCloudFolderSetting);
  root_ = folder.isEmpty() ? QString() : QDir::cleanPath(folder + "/Documents");
}

void CloudDrive::setUsed(bool used) {
  used_ = used;
  app().defaults.set(kUseCloudKey, used);
}

const CloudFolder* CloudDrive::folder(const QString& path) const {
  const auto found = listing_.folders.find(path);
  return found == listing_.folders.end() ? nullptr : &*found;
}

const CloudDrawing* CloudDrive::drawing(const QString& package) const {
  const CloudFolder* const around = folder(package.section('/', 0, -2));
  if (!around) return nullptr;
  const auto found = around->drawings.find(package.section('/', -1));
  return found == around->drawings.end() ? nullptr : &*found;
}

QStringList CloudDrive::listedFolders() const {
  QStringList paths;
  if (!isICloudSyncOn()) return paths;
  for (const auto& [path, folder] : listing_.folders.asKeyValueRange())
    if (isOwnerPath(path) || (!folder.isHidden && !folder.drawings.isEmpty())) paths << path;
  return paths;
}

void CloudDrive::run(std::function<void()> job, std::function<void()> then) {
  const auto found = std::make_shared<CloudListing>();
  jobs_->add(
      [job, found, root = root_, before = listing_] {
        if (job) job();
        *found = readCloud(root, before);
      },
      [self = Weak<CloudDrive>(this), found, then] {
        if (!self) return;
        self->looked(std::exchange(self->listing_, *found));
        if (then) then();
      });
}

void CloudDrive::look(std::function<void()> then) { run({}, std::move(then)); }

void CloudDrive::change(std::function<bool()> job, std::function<void(bool)> then) {
  const auto worked = std::make_shared<bool>(false);
  run([job, worked, root = root_] { *worked = isCloudReachable(root) && job(); }, [worked, then] { then(*worked); });
}

void CloudDrive::prepare(std::function<void(bool)> then) {
  const auto worked = std::make_shared<bool>(false);
  run([worked, root = root_] { *worked = !root.isEmpty() && markCloudRoot(root); }, [worked, then] { then(*worked); });
}

// Looks must not pile up behind one that hangs.
void CloudDrive::lookIfIdle() {
  if (isICloudSyncOn() && !app().inBackground() && jobs_->pending() == 0) look();
}

void CloudDrive::setWatched(bool watched) {
  if (!watched) return loop().cancel(this, "watch");
  lookIfIdle();
  loop().every(kWatchSeconds, this, "watch", [this] { lookIfIdle(); });
}

void CloudDrive::waitUntil(Object* owner, std::function<bool()> condition, std::function<void()> then) {
  if (condition()) return then();
  lookIfIdle();
  loop().after(kWaitSeconds, owner, "cloud", [=, this] { waitUntil(owner, condition, then); });
}
