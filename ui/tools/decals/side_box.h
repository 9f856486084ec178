#pragma once
// A large box that slides out from behind the tray, or up from a phone's dock, and shows pages in the drawing colour.

#include "ui/tools/decals/box_page.h"
#include "ui/tools/decals/pattern_box_base.h"

class SideBox : public DrawingPimmWallPaperViewController {
 public:
  SideBox();

  // `position` is the origin of the tool's own button.
  static void pushBox(Ref<SideBox> box, View& host, QPointF position, int index,
                      Delegate<DrawingPimmSettingsUpdater> updater, bool popAnimated);

  void reload();  // the colour has changed; a page follows when it is seen
  void updateButtonColorWithComponents(const ColorComponents&, const ColorComponents&) override {}
  void boxWillAppear() override { checkForReload(); }
  void loadView() override;
  void needsViewUnload() override;

 protected:
  void showPage(const Ref<BoxPage>& page);  // in place of the others; the box takes its width

 private:
  void checkForReload();

  std::map<Ref<BoxPage>, QColor> pages_;  // with the colour that each shows
  Ref<BoxPage> shown_;
};
