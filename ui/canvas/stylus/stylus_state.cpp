#include "ui/canvas/stylus/stylus_state.h"

#include "services/app.h"

QuilloraStylusState& QuilloraStylusState::shared() { return app().shared<QuilloraStylusState>(); }

void QuilloraStylusState::setCurrentStylus(StylusType type) {
  stylusType = type;
  if (type == StylusType::None) return;
  auto& defaults = app().defaults;
  defaults.set("QuilloraStylusTypeVersion", 2);
  defaults.set("QuilloraStylusTypeLast", int(type));
}
