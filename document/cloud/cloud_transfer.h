#pragma once
// Drawings and folders on their way into the cloud, out of it, and within it. An original goes only when its copy is
// whole, and only as far as it was copied. For workers, except where told.

#include <functional>

#include "document/package/package.h"
#include "document/package/versions.h"

struct CloudTransfer {
  QString from, to;
  bool intoCloud = false;  // `to` lies there
  bool keepsOriginal = false;
  bool mayReturn = false;  // from this device: what it was in the cloud is remembered
};

struct Transferred {
  QString from, to;
  Lineage lineage;      // of `to`, in the cloud
  QByteArray original;  // what was taken from `from`: its version's id, or the stamp of a plain package
};

// Nothing: it failed, or the drawing hasn't arrived; it is where it was.
[[nodiscard]] std::optional<Transferred> transferDrawing(const CloudTransfer& drawing);

// Makes the version of a plain package on the drive beforehand, out of sight: that takes longest. addDrawing() finds it
// there, unless the package has changed since. What nobody fetches goes after a day. `root`: the cloud's.
void addAhead(const QString& package, const QString& root);

// A plain package becomes a new version in the cloud, which follows `parent`.
[[nodiscard]] std::optional<Transferred> addDrawing(const CloudTransfer& drawing, const Lineage& parent);

struct TransferredFolder {
  QString to;
  QList<Transferred> drawings;
  bool isComplete = false;  // otherwise the old folder stays, with what is left in it
  // Why drawings are left: their versions are still arriving in the cloud, in these packages, or there is less room
  // than these bytes.
  QStringList arriving;
  std::optional<qint64> neededRoom;
  bool hasNews = false;  // a drawing has come into the old folder meanwhile; it is still there
  bool hasFailed() const { return !isComplete && arriving.isEmpty(); }
  // Set: this is how far it got with the first drawings, and calling that moves the next one.
  std::function<TransferredFolder()> rest;
};
// Begins with it. Whoever calls for the rest may save the drawing on the canvas in between: `open`, which goes last.
// `progress` is called after each entry of the folder but the last, with the share that is done.
[[nodiscard]] TransferredFolder transferFolder(const CloudTransfer& folder, const QString& open,
                                               std::function<void(float)> progress);

// A sync program would tear a version apart that arrives while its folder is renamed or deleted: both refuse then.
[[nodiscard]] bool renameCloudFolder(const QString& from, const QString& to);
// As `atHome` was renamed while the cloud was off. What is still arriving stays, and follows when it is whole.
[[nodiscard]] bool renameLike(const QString& atHome, const QString& from, const QString& to);
[[nodiscard]] bool setAside(const QString& folder, const QString& to);  // no new name: its next one is known at home
// Two devices gave one folder two names at once: the drawings that have arrived go from one to the other, where they
// stay the same versions.
void joinCloudFolders(const QString& from, const QString& into);
[[nodiscard]] bool removeEmptyCloudFolder(const QString& folder);
void removeShell(const QString& folder);  // a sync program may leave the directories of a deleted one: its name is free

// The save of the drawing that was read as `parent`. It follows that version to wherever it has been moved. If another
// device has saved meanwhile, both become drawings; the answer says where this one lies.
struct CloudSave {
  Transferred place;
  bool hadConflict = false;
};
[[nodiscard]] std::optional<CloudSave> saveInCloud(const QString& package, const DrawingPackage& drawing,
                                                   const Lineage& parent);
// Only while that version is there and the last one.
[[nodiscard]] bool saveToolsInCloud(const QString& package, const QVariantMap& tools, const Lineage& version);
// A version with other properties.
[[nodiscard]] std::optional<Transferred> changeInCloud(const QString& package, const QVariantMap& properties);
