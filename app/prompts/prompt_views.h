#pragma once
// What the splash and the prompts have in common.

#include "kit/controller.h"
#include "ui/common/button.h"

Ref<DrawingPimmButton> makeAccentButton(const QString& title, QRectF frame, double fontSize, double cornerRadius);
Ref<Label> makeCenteredLabel(QRectF frame, const QFont& font, const QColor& color);  // as many lines as it needs

// Fading, where the kit's own way is to slide.
void presentDissolving(const Ref<Controller>& controller, Presentation style);
void dismissDissolving(Controller& controller);
