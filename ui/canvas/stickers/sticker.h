#pragma once
// A sticker as a view of its own: it floats, with any number of others, until it is glued or deleted. One finger drags
// it, two scale and turn it. (The boxes' shapes take the shorter way through the import overlay.)

#include <QLineF>

#include "ui/canvas/stickers/sticker_buttons.h"
#include "ui/canvas/stickers/sticker_parameters.h"
#include "ui/common/widgets/svg_view.h"

class DrawingPimmSticker;

// Whoever has put the sticker on the screen.
struct DrawingPimmStickerDelegate {
  virtual ~DrawingPimmStickerDelegate() = default;
  virtual void stickerWillRemove(DrawingPimmSticker&) {}  // one that isGlued() is to be drawn into the drawing
  virtual void enterInStickerMode() {}                    // a finger has taken it: boxes close, an eraser is put away
  virtual void isNeededToHideAllBoxesWithTouch(QPointF /*inSuperview*/) {}
};

class DrawingPimmSticker : public UISVGView {
 public:
  enum Kind { Plain, Appliable };  // an appliable one has its glue button also outside glue mode
  explicit DrawingPimmSticker(const Image& image, Kind kind = Plain);
  DrawingPimmSticker(const QString& fileName, const QColor& color, Kind kind = Plain);
  // None for animated pictures, which no sticker can show.
  static Ref<DrawingPimmSticker> generateStickerOfClass(Kind kind, const DrawingPimmStickerParameters& parameters,
                                                        const QColor& currentColor);

  Delegate<DrawingPimmStickerDelegate> delegate;
  bool isAlphaActive = false;  // otherwise touches pass through its transparent pixels
  bool isGlued() const { return glued_; }

  void selectSticker();
  void deselectSticker();
  void apply();  // glues it
  void remove();
  void setTint(const QColor& color) { setImage(image().tinted(color)); }

  // As it is seen, without its buttons. Pictures have the pixels of the superview.
  void render(QPainter& inSuperview);
  QImage imageByApplyingOnImage(const QImage& base);
  QByteArray pixelsByApplyingOnPixels(const QByteArray& rgba);  // none stands for white; a wrong length gives none

  // All stickers of a view.
  static DrawingPimmSticker* currentSticker();                       // under a finger
  static DrawingPimmSticker* lastSticker();                          // selected
  static void setBaseTransform(View& view, const QTransform& base);  // they turn with the canvas…
  static void applyViewScale(View& view, QPointF scale);             // …and zoom with it
  static void deselectAllSticker(View& view);
  static void eraseAllSticker(View& view);
  static void changeTypeOfSticker(View& view, bool intoAppliableSticker);
  static QImage finalImage(View& view);  // its background with its stickers

  View* hitTest(QPointF point) override;
  void didMoveToSuperview() override { buttons_->setButtons(); }

 protected:
  void touchesBegan(const Touches& touches, const TouchEvent&) override;
  void touchesMoved(const Touches& touches, const TouchEvent&) override;
  void touchesEnded(const Touches& touches, const TouchEvent&) override;
  void touchesCancelled(const Touches& touches, const TouchEvent& event) override { touchesEnded(touches, event); }

 private:
  // How things were when the second finger came down.
  struct Grip {
    QLineF fingers;
    QSizeF size;
    QTransform transform;
    bool turns = false;  // a slight turn is taken as unmeant
  };
  void addButton();
  void bringStickerViewAboveAllSticker();
  void firstTouchBegan(const Ref<Touch>& touch);
  void follow();
  QLineF fingers() const;
  bool isOpaqueAt(QPointF point) const;

  Kind kind_;
  Ref<StickerButtons> buttons_;
  Ref<Touch> firstTouch_, secondTouch_;
  QPointF offset_;  // from the first finger to the centre
  Grip grip_;
  bool glued_ = false;
};
