#pragma once
// A drawing in a folder that another program keeps in step with other devices. Files arrive there one by one and in
// any order, so no file is ever written twice: "NAME.qlk/ID/" is an ordinary package with a manifest, which tells the
// sizes of its files, its dates and the versions that it descends from.
//
// A head is a version that no manifest beside it names as an ancestor. A save adds a version and then deletes only its
// own ancestors, so what two devices save at once becomes two heads, and then two drawings.
//
// The tools (colours in hand, chosen layer, palette) make no version: they lie in the one that they were chosen for, in
// a hidden file that no manifest names. When another device deletes, moves or follows that version they go with it, and
// so bring nothing back and double nothing.
//
// An ID is computed from all that the version holds and descends from: two devices that change a drawing in the same
// way make the same files, and it stays one drawing. For worker threads.

#include <QDateTime>
#include <QStringList>
#include <QVariantMap>
#include <optional>

// Which version a drawing on the canvas was read from, or saved as.
struct Lineage {
  QStringList ids;  // oldest first; the last is the version itself. Empty: there is none yet
  QDateTime created;
  QString id() const { return ids.isEmpty() ? QString() : ids.last(); }
};

struct Version {
  QString directory;
  Lineage lineage;
  QDateTime modified;
  qint64 bytes = 0;      // when all of it is there
  bool isWhole = false;  // every file has arrived
};

struct PackageVersions {
  QList<Version> heads;  // by id: the first one is the drawing
  QStringList strays;    // ids of versions whose manifest hasn't arrived, but some of their files
  bool isEmpty() const { return heads.isEmpty() && strays.isEmpty(); }
  const Version* whole() const { return !heads.isEmpty() && heads[0].isWhole ? &heads[0] : nullptr; }
};
PackageVersions readVersions(const QString& package);
bool hasManifest(const QString& version);  // of its directory: a sync program may leave that when the files are deleted
QDateTime arrivalOf(const QString& version);  // of its last file, by the drive's own clock; invalid: it has none

// The directory that holds the files of a drawing: a plain package itself, otherwise its head. While that
// hasn't arrived it is the package, which has no files of its own. Ask once for all files, or they may be of two saves.
bool isVersion(const QString& directory);  // by its name and manifest, whole or not
QString packageContents(const QString& package);

// Makes a version of the files in `contents`, as a whole or not at all, and deletes what it descends from. Of the same
// files, at the same place, two devices make the same version unless a new ancestor, which never was, tells them apart.
[[nodiscard]] std::optional<Lineage> addVersion(const QString& package, const QString& contents, const Lineage& parent,
                                                const QDateTime& modified = QDateTime::currentDateTime());
QString newAncestor();
// Into another package, where it stays the same version; one that has followed it there will do as well. When this
// fails, nothing was added: half of it may still be arriving there. `plain`: it comes from home, from this package,
// which has the files that the version's directory lacks. Then it completes that half.
[[nodiscard]] bool copyVersion(const Version& version, const QString& package, const QString& plain = {});
// Deletes a version and its ancestors, and the package if that was all. What another device has added stays.
[[nodiscard]] bool retireVersion(const QString& package, const Lineage& lineage);

// Properties of the drawing, which take the place of those that the version was saved with. `version`: its directory.
[[nodiscard]] bool chooseTools(const QString& version, const QVariantMap& tools);
QVariantMap chosenTools(const QString& version);
bool holdsFiles(const QString& directory);  // at any depth. Tools that outlived their version don't count

// Every whole head but the first becomes a drawing of its own; all devices give it the same name. False: there was no
// other one. Outside of the cloud nothing arrives any more: there the others go, too, or the next save, which makes a
// plain package of the drawing, would take them with it.
enum class Rest { MayArrive, IsAllThereIs };
bool splitHeads(const QString& package, Rest rest = Rest::MayArrive);
QString splitName(const QString& package, const QString& id);      // "NAME (ID).qlk"
bool isSideOfConflict(const QString& package, const QString& id);  // split so, and not changed since

// As a plain package at `to`, which must be free.
[[nodiscard]] bool copyAsPlainPackage(const Version& version, const QString& to);
bool isPlainCopy(const QString& package, const Version& version);  // to the byte
