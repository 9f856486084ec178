#pragma once
// The cloud is a folder that another program keeps in step with other devices, or mounts; a setting names it. It may
// be slow or hang, so only this class's workers touch it, and the main thread reads what they last found.

#include <deque>

#include "document/cloud/cloud_listing.h"
#include "services/loop.h"

inline const char* const kCloudFolderSetting = "cloud/folder";
inline const char* const kUseCloudKey = "QuilloraDrawingsFolderUseICloudAsDefaultFolder";
inline const char* const kHiddenInCloudKey = "QuilloraDrawingsFolderHiddenInICloud";
inline const char* const kUseCloudNotification = "QuilloraUserDefaultsUseICloudAsDefaultFolderDidChangeNotification";
inline const char* const kCloudStateNotification = "QuilloraUserDefaultsFolderUbiquitousStateDidChangeNotification";

class CloudDrive : public Object {
 public:
  CloudDrive();

  QString ubiquitousDocumentsPath() const { return root_; }  // empty: signed out
  bool isSignedIn() const { return !root_.isEmpty(); }
  bool isICloudSyncOn() const { return isSignedIn() && used_; }
  void setUsed(bool used);  // and remembers it; moves nothing
  bool contains(const QString& path) const { return isSignedIn() && path.startsWith(root_ + '/'); }

  const CloudListing& listing() const { return listing_; }
  const CloudFolder* folder(const QString& path) const;
  const CloudDrawing* drawing(const QString& package) const;
  // Made by this installation. Another device may have the same name; a folder that both have made is nobody's own.
  bool isOwnFolder(const QString& path) const;
  QStringList listedFolders() const;   // the own ones, and those of other devices that are shared and hold drawings
  Signal<const CloudListing&> looked;  // with the listing before

  // Jobs run one after the other. Each is followed by a look, which is in place when `then` runs. One that stands still
  // for kPatience seconds is given up (see Watchdog), and until the drive answers again all others fail at once.
  static constexpr int kPatience = 10;
  void look(std::function<void()> then = {});
  void lookIfIdle();  // for those who ask again and again: looks must not pile up behind one that hangs
  enum class Prepared { Unreachable, RefusesNames, Ready };
  void prepare(std::function<void(Prepared)> then);  // for its first use
  // `then` gets what the job returns; the empty value of that type if the drive isn't there, or hangs.
  template <class Work, class Then>
  void change(Work work, Then then) {
    run(ifReachable(work), then, tidyAndReadCloud);
  }
  // For a job that goes on with another one: nothing is looked at before the last.
  template <class Work, class Then>
  void changePart(Work work, Then then) {
    run(ifReachable(work), then, {});
  }
  // For a job that only reads this drawing, and at the start: nothing else is looked at, which would take seconds on a
  // slow drive.
  template <class Work, class Then>
  void open(const QString& package, Work work, Then then) {
    run(ifReachable(work), then,
        [package](const QString& root, const CloudListing& before) { return lookAtDrawing(package, root, before); });
  }
  // Beside those jobs, for pictures: nothing may wait for these.
  void read(Loop::Call job, Loop::Call then) { readers_->add(std::move(job), std::move(then)); }

  // No mount tells of all its changes, so it is looked at every few seconds while somebody sees its folders.
  void setWatched(bool watched);
  bool isWatched() const { return watched_; }
  // Looks until the condition holds, and calls `then`; never for a dead owner. loop().cancel(owner, "cloud") ends it.
  void waitUntil(Object* owner, std::function<bool()> condition, std::function<void()> then);

 private:
  using Look = std::function<CloudListing(const QString& root, const CloudListing& before)>;
  struct Job {
    std::function<void()> work;
    std::function<void(bool ended)> then;
    Look look = tidyAndReadCloud;  // may be none
  };

  template <class Work>
  auto ifReachable(Work work) const {
    return [work, root = root_] { return isCloudReachable(root) ? work() : decltype(work()){}; };
  }
  template <class Work, class Then>
  void run(Work work, Then then, Look look) {
    using Result = decltype(work());
    const auto result = std::make_shared<Result>();  // a job that was given up may still write it
    add({[=] { *result = work(); }, [=](bool ended) { then(ended ? std::move(*result) : Result{}); }, look});
  }
  void add(Job job);
  void startFirst();
  void giveUp(bool firstHasEnded);
  void readSetting();

  QString root_;
  bool used_, watched_ = false;
  CloudListing listing_;
  std::deque<Job> jobs_;  // the first one runs
  bool hangs_ = false;
  const Ref<Queue> readers_ = make<Queue>();
};

CloudDrive& cloudDrive();  // of the current app
