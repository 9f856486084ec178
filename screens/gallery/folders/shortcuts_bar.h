#pragma once
// Above the stack: a word for each kind of folder that is there. The one of the folder in the middle is underlined, a
// tap on another brings the first folder of its kind.

#include "kit/controls/control.h"
#include "screens/gallery/folders/stack_slots.h"

class ShortcutsBar : public View {
 public:
  explicit ShortcutsBar(double galleryWidth);
  std::function<void(int slot)> moveToIndex;

  void updateCurrentShorcut(const QList<StackSlot>& places, int shown);
  void setOpenness(double openness);               // it slides away while a folder opens; also inside animations
  bool pointInside(QPointF point) const override;  // its words are higher than itself

 private:
  void updateDisplayedShortcut(const QList<FolderKind>& kinds);
  void folderShorcutChangeAnimation(bool animated);
  void shortcutSelected(FolderKind kind);

  QList<StackSlot> places_;
  int shown_ = 0;
  QList<FolderKind> kinds_;
  QList<Ref<Button>> buttons_;  // of those
  FolderKind current_ = FolderKind::User;
  const Ref<View> underline_ = make<View>();
};
