#pragma once
#include "ui/common/button.h"

Ref<DrawingPimmButton> makePageArrow(bool forward, QPointF center);  // lies on a row of cards, and pages it
