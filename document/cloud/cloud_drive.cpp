#include "document/cloud/cloud_drive.h"

#include <QDir>
#include <QFileInfo>

#include "document/folders/cover_file.h"
#include "document/folders/folder_names.h"
#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/settings.h"

namespace {
constexpr double kWatchSeconds = 3, kWaitSeconds = 0.5;

struct Running {
  Watchdog watchdog;
  std::atomic<bool> hasEnded = false;  // the job itself; the look follows
  CloudListing found;
};
}  // namespace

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
  app().defaults.synchronize();  // folders move next: after a crash they are looked for where they are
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

bool CloudDrive::isOwnFolder(const QString& path) const {
  const CloudFolder* const known = folder(path);
  return isOwnerPath(path) &&
         (!known || known->makers.isEmpty() || known->makers == QStringList{CoverFile::currentDeviceUID()});
}

// By the owner's name, also when they are hidden: an installation that lost its preferences still finds its drawings.
QStringList CloudDrive::listedFolders() const {
  QStringList paths;
  if (!isICloudSyncOn()) return paths;
  for (const auto& [path, folder] : listing_.folders.asKeyValueRange())
    if (isOwnerPath(path) || (!folder.isHidden && !folder.drawings.isEmpty())) paths << path;
  return paths;
}

void CloudDrive::add(Job job) {
  if (hangs_) return loop().after(0, this, nullptr, [then = job.then] { then(false); });
  jobs_.push_back(std::move(job));
  if (jobs_.size() == 1) startFirst();
}

void CloudDrive::startFirst() {
  const auto running = std::make_shared<Running>();
  loop().every(1, this, "patience", [this, running] {
    if (running->watchdog.givesUp(kPatience)) giveUp(running->hasEnded);
  });
  loop().work(
      Priority::Normal,
      [running, job = jobs_.front(), root = root_, before = listing_] {
        running->watchdog.watch([&] {
          job.work();
          running->hasEnded = true;
          if (job.look) running->found = job.look(root, before);
        });
      },
      [this, self = Weak<CloudDrive>(this), running] {
        if (!self) return;
        if (std::exchange(hangs_, false)) return look();
        loop().cancel(this, "patience");
        const Job job = std::move(jobs_.front());
        jobs_.pop_front();
        const CloudListing before = listing_;
        if (job.look) listing_ = running->found;
        if (!jobs_.empty()) startFirst();
        if (job.look) looked(before);
        job.then(true);
      });
}

// The folders stay in sight, as they were last seen.
void CloudDrive::giveUp(bool firstHasEnded) {
  qWarning("The cloud folder doesn't answer");
  loop().cancel(this, "patience");
  hangs_ = true;
  const CloudListing before = listing_;
  listing_.isReachable = false;
  for (const Job& job : std::exchange(jobs_, {})) job.then(std::exchange(firstHasEnded, false));
  looked(before);
}

void CloudDrive::look(std::function<void()> then) {
  add({[] {},
       [then](bool) {
         if (then) then();
       }});
}

void CloudDrive::prepare(std::function<void(Prepared)> then) {
  const auto job = [root = root_] {
    if (root.isEmpty() || !markCloudRoot(root)) return Prepared::Unreachable;
    return takesFolderNames(root) ? Prepared::Ready : Prepared::RefusesNames;
  };
  run(job, then, tidyAndReadCloud);
}

void CloudDrive::lookIfIdle() {
  if (isICloudSyncOn() && !app().inBackground() && jobs_.empty() && !hangs_) look();
}

void CloudDrive::setWatched(bool watched) {
  watched_ = watched;
  if (!watched) return loop().cancel(this, "watch");
  lookIfIdle();
  loop().every(kWatchSeconds, this, "watch", [this] { lookIfIdle(); });
}

void CloudDrive::waitUntil(Object* owner, std::function<bool()> condition, std::function<void()> then) {
  if (condition()) return then();
  lookIfIdle();
  loop().after(kWaitSeconds, owner, "cloud", [=, this] { waitUntil(owner, condition, then); });
}
