#pragma once
// The box of the decal tool, with three tabs: patterns to fill or draw with, stickers and letters. The wall-paper box
// is the same with more tiles; it has no place in the tray.

#include "ui/tools/decals/patterns_page.h"
#include "ui/tools/decals/side_box.h"

class QuilloraTollenDelcacoBoxViewController : public SideBox {
 public:
  enum Tab { Patterns = 0, Stickers = 1, Letters = 2 };
  QuilloraTollenDelcacoBoxViewController();

  PatternMode patternMode() const { return mode_; }
  void selectPatternMode(PatternMode mode);
  bool isMultiplyEnable() const { return multiply_; }
  void setMultiply(bool multiply);
  void updateAlphaLockState();
  void showTab(Tab tab);

  // The tool is taken up as it was left, also the day before. It is in hand until unselect().
  void preselectWithoutPushingBox(Delegate<DrawingPimmSettingsUpdater> updater);
  bool isInHand() const { return inHand_; }
  void unselect() override { inHand_ = false; }
  void loadCurrentPreset() override;
  // The marker is also loaded again behind the box's back: for another drawing, after a paste, after the pen's eraser.
  void presetDidLoad();

  void boxWillAppear() override;
  void boxDidAppear() override;
  void boxWillDisappear() override { dismissHint(); }
  void loadView() override;
  void needsViewUnload() override;

 protected:
  virtual QList<PatternTile> tiles() const;
  virtual double patternsWidth() const { return 230; }

 private:
  Ref<BoxPage> makePage(Tab tab);
  void addTabButton(Tab tab, const QString& name);
  void addSpinner();
  void showHint();
  void dismissHint();
  void toggleMultiply();
  void toggleAlphaLock();
  void openSettings();
  void settingsDidChange(const QVariantMap& info);
  void rememberChoice() const;

  PatternMode mode_ = PatternMode::Area;
  bool multiply_ = true, inHand_ = false;
  std::optional<float> opacity_;  // of the pattern that was loaded last, as the user has set it
  int loadedTag_ = -1;
  Tab tab_ = Patterns;
  std::map<Tab, Ref<BoxPage>> pages_;  // each is made when it is first seen
  std::map<Tab, Ref<Button>> tabButtons_;
  Ref<PatternsPage> patterns_;
};

class QuilloraWallPaperBoxViewController : public QuilloraTollenDelcacoBoxViewController {
 protected:
  QList<PatternTile> tiles() const override;
  double patternsWidth() const override { return BoxPage::kWide; }
};
