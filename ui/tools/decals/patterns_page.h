#pragma once
// The tiles of the fill patterns, and beside them how they are applied. It only shows; its box decides.

#include "ui/tools/decals/box_page.h"
#include "ui/tools/decals/patterns.h"
#include "ui/tools/decals/tile_renderer.h"

class PatternsPage : public BoxPage {
 public:
  struct Actions {
    std::function<void(PatternMode)> selectPatternMode;
    std::function<void()> multiply, alphaLock, settings, help;  // without help there is no button for it
  };
  PatternsPage(double tabletWidth, QList<PatternTile> tiles, Ref<TileRenderer> renderer, const Actions& actions);

  static bool hasOneColumn();  // of tiles: on a small phone
  const Ref<PagedScroll>& pages() const { return pages_; }
  const QList<Ref<Button>>& tiles() const { return buttons_; }  // with their patterns' tags
  View& modeButton(PatternMode mode) { return *modeButtons_.at(int(mode)); }
  void setColor(const QColor& color) override;
  void showMode(PatternMode mode);
  void showMultiply(bool multiply);
  void showAlphaLock(bool locked);

 private:
  void addTiles();
  void addButtons(const Actions& actions);
  Ref<Button> addButton(const QString& icon, const QString& name, const QString& title, double y,
                        std::function<void()> action);

  QList<PatternTile> tiles_;
  Ref<TileRenderer> renderer_;
  Ref<PagedScroll> pages_;
  QList<Ref<Button>> buttons_, modeButtons_;
  Ref<Button> multiplyButton_, alphaLockButton_;
};
