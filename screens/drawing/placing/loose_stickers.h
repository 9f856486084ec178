#pragma once
// The stickers that float on the canvas as views of their own. One that is glued goes into the current layer, as one
// undo step.

#include "ui/canvas/stickers/sticker.h"

class QuilloraView;

class LooseStickers : public Object, public DrawingPimmStickerDelegate {
 public:
  struct Screen {
    std::function<QColor()> color;
    std::function<void()> loadBrushAgain;
    std::function<void()> enterInStickerMode;  // boxes close, and a tool that doesn't draw is put away
  };
  LooseStickers(QuilloraView& canvas, Screen screen) : canvas_(canvas), screen_(std::move(screen)) {}

  // `center` is in the canvas. None for a picture that no sticker can show.
  Ref<DrawingPimmSticker> add(DrawingPimmSticker::Kind kind, const DrawingPimmStickerParameters& parameters,
                              QPointF center);
  void drawingDidChange();  // they were meant for the one before

 private:
  void stickerWillRemove(DrawingPimmSticker& sticker) override;
  void enterInStickerMode() override { screen_.enterInStickerMode(); }

  QuilloraView& canvas_;
  Screen screen_;
};
