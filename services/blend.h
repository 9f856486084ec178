#pragma once
// The layer modes in software, by the engine's formulas: for export and all that is drawn without the engine.

#include <QImage>

#include "engine/blend_mode.h"

void blend(QImage& below, const QImage& above, BlendMode mode, double opacity = 1);
