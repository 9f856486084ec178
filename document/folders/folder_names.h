#pragma once
// How folders and drawings are called on disk. A folder directory is "OWNER|TITLE", the owner being the device that
// made it; a drawing is "Quillora N.qlk".

#include <QDateTime>
#include <QString>
#include <optional>

// The owner's name of a device: without the characters that a link can't carry; "Unknown" when nothing stays.
QString stringByEscapingURLCharacters(const QString& name);
QString deviceName();  // of this device
// Whether a folder directory (its name or path) was made on this device.
bool isOwnerPath(const QString& path);

QString ownerOfFolderName(const QString& directory);  // before the first "|", none without one
QString titleOfFolderName(const QString& directory);  // after it; all of it without one

bool isTrashName(const QString& directory);
// A name that the list of folders leaves out, whatever the directory holds.
bool isReservedFolderName(const QString& directory);

// What the user reads when a title can't be used; nothing when it can.
std::optional<QString> folderTitleProblem(const QString& title);
// The directory name for a title that has no problem. A title that would read as a reserved name gets a space or
// full stop that keeps it visible.
QString folderNameFromTitle(const QString& title, const QString& owner = deviceName());

// The first of NAME, "NAME 1", "NAME 2", … that `folder` doesn't hold.
QString freeName(const QString& folder, const QString& name);

// The order of the gallery: own folders first, the newest first; then the others by owner.
struct FolderPlace {
  QString path;
  QDateTime created;
  bool isNamesakes = false;  // made by another device of this one's name
};
bool folderComesBefore(const FolderPlace& a, const FolderPlace& b);

QString drawingName(qint64 number);                        // "Quillora 12.qlk"
std::optional<qint64> drawingNumber(const QString& name);  // also of "IMG_00000012.xml"

bool isDrawingPackage(const QString& name);  // ".qlk", and the older ".vkq"
