#pragma once
// What the drawings on this device were in the cloud: when it is switched on again they go back as the same versions,
// and not beside them. They are known by their files, whatever folder they lie in by then; a copy that the user makes
// is a drawing of its own. None of this lies in their packages, where such a copy would take it along. For workers.

#include "document/package/versions.h"

struct Origin {
  Version version;         // its directory has its date, and only what a plain package doesn't keep as it was
  bool isChanged = false;  // the drawing has followed it
  bool mayReturn = true;   // otherwise it only gives way to that version
  bool wasMoved = false;   // into another folder, since it came home
};

// Of a copy the original is still used by others: it goes back only unchanged, and from the folder that it came to.
void rememberOrigin(const Version& version, const QString& package, bool isCopy);
// The same for what was left in a cloud that can't be reached: nothing but the version's ID is known.
void rememberLeftBehind(const QString& id, const QString& package);
std::optional<Origin> originOf(const QString& package);
void forgetOrigin(const Origin& origin);

// After a save or a turn. `before`: the package's key then. Other colours in hand are no new picture.
QByteArray keyOfPackage(const QString& package);
void keepOrigin(const QByteArray& before, const QString& package, bool isNewPicture);
void keepOrigins(const QString& formerFolder, const QString& folder);  // the same one, which was renamed
