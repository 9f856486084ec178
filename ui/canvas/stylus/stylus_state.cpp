#include "ui/canvas/stylus/stylus_state.h"

#include "services/app.h"
#include "ui/canvas/quillora_view.h"

namespace {

const QString kLast = "QuilloraStylusTypeLast", kVersion = "QuilloraStylusTypeVersion";

bool isOffered(qint64 type) { return type == 0 || type == 1 || type == 6; }

void remember(qint64 type) {
  app().defaults.set(kVersion, 2);
  app().defaults.set(kLast, type);
}

// Earlier versions numbered the types differently.
qint64 migrated(qint64 type, qint64 version) {
  if (version < 1) return type > 5 ? type + 1 : type;
  if (type == 2) return qint64(StylusType::Wacom);
  return type >= 1 && type <= 5 ? qint64(StylusType::None) : type;
}

}  // namespace

QuilloraStylusState& QuilloraStylusState::shared() { return app().shared<QuilloraStylusState>(); }

void QuilloraStylusState::setCurrentStylus(StylusType type) {
  if (type != StylusType::None && !isOffered(int(type))) return;
  const bool isKnown = type == lastConnectedStylus();
  stylusType = type;
  if (isStylusConnected()) remember(int(type));
  if (auto* canvas = QuilloraView::currentView()) {
    if (isStylusConnected())
      canvas->quilloraDelegate->showFeedback(tr("Pencil connected"), "quillora.canvas.bt.connect");
    if (!isKnown) canvas->quilloraDelegate->stylusDidChange();  // it shows the button that the user may have hidden
  }
  stylusWasSet();
}

void QuilloraStylusState::releaseStylus(StylusType type) {
  if (stylusType == type) setCurrentStylus(StylusType::None);
}

StylusType QuilloraStylusState::lastConnectedStylus() {
  auto& defaults = app().defaults;
  if (!defaults.value(kLast).isValid()) return StylusType::None;
  if (const qint64 version = defaults.integerForKey(kVersion); version < 2)
    remember(migrated(defaults.integerForKey(kLast), version));
  if (defaults.integerForKey(kLast) == int(StylusType::Pen) && !passesPencilCheck(app().device.model))
    remember(int(StylusType::None));
  const qint64 type = defaults.integerForKey(kLast);
  return isOffered(type) ? StylusType(type) : StylusType::None;
}

bool passesPencilCheck(const QString& model) {
  if (model.startsWith("iPhone")) return false;
  if (!model.startsWith("iPad")) return true;  // a desktop takes whatever pen its window system knows
  return QString(model).remove("iPad").replace(',', '.').toDouble() > 6;
}
