#pragma once
// What all panels and sheets are made of.

#include "kit/controls/scroll.h"
#include "ui/common/button.h"

QColor colorNamed(const QString& name);  // "accent", "ink", "line" …

// White, with a hairline all round and a soft shadow. `corners`: those that don't stand at an edge of the screen.
void dressPanel(View& view, int corners = AllCorners);
// A picture of paper: thumbnails and samples.
void dressPicture(View& view, double cornerRadius);

// For paint that is shown on a panel: white would be lost there.
QColor visibleOnPanel(const QColor& paint);

QString percentText(double part);  // "40%"

Ref<View> makeHairline(QRectF frame);
Ref<Label> makeCaption(const QString& text, QRectF frame);
Ref<Label> makeTitle(const QString& text, QRectF frame);
Ref<DrawingPimmButton> makeIconButton(const QString& icon, QRectF frame);
// `goesOn`: the one button of a card that does what the card is for.
Ref<DrawingPimmButton> makeTextButton(const QString& title, QRectF frame, Qt::Alignment alignment, bool goesOn = false);

// Holds controls over something else; where none is, touches reach what lies below.
class QuilloraPassthroughView : public View {
 public:
  using View::View;
  View* hitTest(QPointF point) override;
};

// Full of buttons; a finger that starts on one of them scrolls all the same.
class DrawingPimmScrollView : public ScrollView {
 public:
  using ScrollView::ScrollView;
  bool touchesShouldCancelInContentView(View*) override { return true; }
};
