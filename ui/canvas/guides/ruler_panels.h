#pragma once
// The panels that open above the guides' bars. Each is as large as it needs to be; its owner places it.

#include "kit/view.h"
#include "ui/canvas/guides/shape_outlines.h"

class QuilloraSymmetryRuler;
class QuilloraView;

Ref<View> makeSymmetryPanel(QuilloraSymmetryRuler& ruler);  // the number of axes, above a wheel for their angle
Ref<View> makeGridSizePanel(QuilloraView& canvas);          // the step of the direction lock
Ref<View> makeShapePicker(RulerShape chosen, std::function<void(RulerShape)> choose);

// A panel comes and goes by fading. Escape closes it, too.
void showPanel(const Ref<View>& panel, View& host, bool animated, std::function<void()> close);
void removePanel(const Ref<View>& panel, bool animated);
