#include "ui/canvas/stylus_state.h"

#include "services/app.h"

QuilloraStylusState& QuilloraStylusState::shared() { return app().shared<QuilloraStylusState>(); }
