#pragma once
// What the toolbar does with the drawings of a sheet: they are ticked, and then deleted or moved to another folder.

#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/open_folder.h"
#include "ui/grid/grid_view.h"

class FolderMove;
class QuilloraFileManager;

class SheetActions : public Object {
 public:
  using Done = std::function<void(bool)>;  // false: the user has thought better of it
  SheetActions(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store, Ref<QuilloraDeskToolbarController> toolbar,
               Delegate<OpenFolderDelegate> gallery);
  ~SheetActions() override;
  // Lets the user choose the folder of a move, and answers once; nothing: the user has thought better of it.
  using Chooser =
      std::function<void(const QStringList& packages, std::function<void(std::optional<int> folder)> answer)>;
  Chooser chooseFolder;
  Signal<> ended;  // the sheet should be brought in line with the store

  void toggleMultiSelectionOnElement(QuilloraGridImageView& element);
  void dropMissingFromMultiSelection();  // those that have left the sheet
  void hideAllSelectionButtons();

  void deleteElements(const QStringList& packages, Done done);  // asks first
  void choiceChangeFolder(const QStringList& packages, Done done);
  void cancelChangeFolder();
  bool isChangingFolder() const { return move_ != nullptr; }
  bool isLeaving(const QString& package) const { return leaving_.contains(package); }  // the store still lists it

 private:
  void showSelectionButtons(bool shown);  // the marks of those that are ticked
  void hideSelectionButtons() { showSelectionButtons(false); }
  void unhideSelectionButtons() { showSelectionButtons(true); }
  void confirmDeletionOfElements(const QStringList& packages);
  void takeAway(const QStringList& packages, QPointF towards);

  const Ref<QuilloraGridView> grid_;
  const Ref<QuilloraFileManager> store_;
  const Ref<QuilloraDeskToolbarController> toolbar_;
  const Delegate<OpenFolderDelegate> gallery_;
  Ref<FolderMove> move_;
  QStringList leaving_;
};
