#pragma once
// The cloud is a folder that another program keeps in step with other devices, or mounts; a setting names it. It may
// be slow or hang, so only this class's workers touch it, and the main thread reads what they last found.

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
  QStringList listedFolders() const;   // the own ones, and those of other devices that are shared and hold drawings
  Signal<const CloudListing&> looked;  // with the listing before

  // Jobs run one after the other. Each is followed by a look, which is in place when `then` runs.
  void look(std::function<void()> then = {});
  void change(std::function<bool()> job, std::function<void(bool)> then);  // fails at once if the drive isn't there
  void prepare(std::function<void(bool)> then);                            // for its first use
  void read(Loop::Call job, Loop::Call then) { readers_->add(std::move(job), std::move(then)); }

  // No mount tells of all its changes, so it is looked at every few seconds while somebody sees its folders.
  void setWatched(bool watched);
  // Looks until the condition holds, and calls `then`; never for a dead owner. loop().cancel(owner, "cloud") ends it.
  void waitUntil(Object* owner, std::function<bool()> condition, std::function<void()> then);

 private:
  void readSetting();
  void run(std::function<void()> job, std::function<void()> then);
  void lookIfIdle();

  QString root_;
  bool used_;
  CloudListing listing_;
  const Ref<Queue> jobs_ = make<Queue>(), readers_ = make<Queue>();
};

CloudDrive& cloudDrive();  // of the current app
