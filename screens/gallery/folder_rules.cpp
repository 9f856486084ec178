#include "screens/gallery/folder_rules.h"

#include <map>

#include "screens/gallery/desk_toolbar.h"

const FolderRules& rulesOf(FolderKind kind) {
  using Bar = QuilloraDeskToolbarController;
  static const std::map<FolderKind, FolderRules> table{
      {FolderKind::Trash,
       {.coverActions = Bar::Delete,
        .swipesAway = true,
        .followsFingers = true,
        .drawingActions = Bar::Delete | Bar::Move,
        .arrangesDrawings = true}},
      {FolderKind::User,
       {.coverActions = Bar::Delete | Bar::Share | Bar::Help,
        .swipesAway = true,
        .followsFingers = true,
        .drawingActions = Bar::Delete | Bar::Move | Bar::Share | Bar::Import | Bar::Help,
        .hasTile = true,
        .opensDrawings = true,
        .arrangesDrawings = true,
        .copiesDrawings = true,
        .takesDrawings = true}},
      {FolderKind::Inspired,
       {.swipesAway = true,
        .followsFingers = true,
        .drawingActions = Bar::Delete | Bar::Move | Bar::Share | Bar::Import | Bar::Help,
        .opensDrawings = true,
        .arrangesDrawings = true,
        .copiesDrawings = true,
        .takesDrawings = true,
        .backdrop = "bg.blue.vkq.png"}},
      {FolderKind::Activities,
       {.followsFingers = true,
        .opensDrawings = true,
        .backdrop = "bg.blue.activities.png",
        .openBackdrop = "bg.blue.activities.content.png"}},
      {FolderKind::ColoringBook,
       {.coverActions = Bar::Hide, .followsFingers = true, .drawingActions = Bar::Share, .opensDrawings = true}}};
  static const FolderRules tapsOnly;  // the community and the folders of cards
  const auto found = table.find(kind);
  return found == table.end() ? tapsOnly : found->second;
}
