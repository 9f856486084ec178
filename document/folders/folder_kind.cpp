#include "document/folders/folder_kind.h"

QString typeName(FolderKind kind) {
  if (isDirectory(kind)) return "user";
  return kind == FolderKind::Tools ? "communication" : subTypeName(kind);
}

QString subTypeName(FolderKind kind) {
  switch (kind) {
    case FolderKind::Trash:
      return "trash";
    case FolderKind::User:
      return "user";
    case FolderKind::Inspired:
      return "communityInspired";
    case FolderKind::Activities:
      return "activities";
    case FolderKind::Community:
      return "community";
    case FolderKind::ColoringBook:
      return "coloringBook";
    case FolderKind::Tutorial:
      return "tutorial";
    case FolderKind::Tools:
      return "QuilloraTool";
    case FolderKind::MoreApps:
      return "moreApps";
    case FolderKind::None:
      break;
  }
  return {};
}
