#pragma once
// What a folder of the gallery is. Folders are counted in this order; the Trash has the index −1.

#include <QString>

enum class FolderKind {
  Trash,
  User,        // a directory of drawings
  Inspired,    // drawings that were started from a community picture
  Activities,  // the daily activities
  Community,
  ColoringBook,
  Tutorial,
  Tools,
  MoreApps,
  None  // no folder has that index
};

constexpr bool isDirectory(FolderKind kind) {
  return kind == FolderKind::User || kind == FolderKind::Inspired || kind == FolderKind::Activities;
}
constexpr bool holdsCards(FolderKind kind) {
  return kind == FolderKind::Tutorial || kind == FolderKind::Tools || kind == FolderKind::MoreApps;
}

// Their names in records, keys and file names.
QString typeName(FolderKind kind);     // "user" for every directory
QString subTypeName(FolderKind kind);  // tells the directories apart
