#pragma once
// Slides the information panel over the screen, and away again. There is one panel at a time, made anew each time.

#include "ui/preferences/panel/info_panel.h"

class InfoSheet : public Object, public QuilloraInfoViewControllerDelegate {
 public:
  struct Screen {
    std::function<bool(const View*)> isCanvas;
    std::function<bool()> isGalleryOnScreen, canDisplayColoringBookPreference;
    std::function<void()> didDismiss;
  };
  InfoSheet(View& root, Screen screen) : root_(root), screen_(std::move(screen)) {}

  bool isShown() const { return panel_ != nullptr; }
  void show(std::optional<InfoPanelTab> tab);  // without a tab a phone shows the menu, a tablet the preferences too
  void dismiss();
  Signal<> didAppear;  // not for the community's tab

 private:
  void infoViewControllerDidDismiss(QuilloraInfoViewController&) override { dismiss(); }
  bool staysInReach(const View* view) override { return screen_.isCanvas(view); }
  bool canDisplayColoringBookPreference() override { return screen_.canDisplayColoringBookPreference(); }
  QRectF aside() const;

  View& root_;
  const Screen screen_;
  Ref<QuilloraInfoViewController> panel_;
};
