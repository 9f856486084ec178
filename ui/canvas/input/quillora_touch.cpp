#include "ui/canvas/input/quillora_touch.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "services/app.h"
#include "services/info_settings.h"

namespace {

struct Modifiers {
  std::vector<Weak<QuilloraTouchModifier>> list;
  Weak<QuilloraTouchModifier> brushHandler;
  bool enabled = true;
};
Modifiers& modifiers() { return app().shared<Modifiers>(); }

EngineRuler rulerFor(const Weak<QuilloraTouchModifier>& guide) {
  if (!guide) return {};
  return [guide](ViewPoint point) {
    std::vector<ViewPoint> places;
    if (!guide) return places;
    for (QPointF place : guide->onRenderAtPoint({point.x, point.y}))
      places.push_back({float(place.x()), float(place.y())});
    return places;
  };
}

}  // namespace

float QuilloraTouch::curvedPressure(double raw) {
  const auto& settings = QuilloraInfoSettings::shared();
  const double minimum = settings.minimumPressure, maximum = settings.maximumPressure;
  if (maximum <= minimum) return 1;
  const double percent = std::max(std::min(raw * 100, maximum), minimum);
  return std::pow(float((percent - minimum) / (maximum - minimum)), settings.pressureGamma);
}

void QuilloraTouch::addModifier(Weak<QuilloraTouchModifier> modifier) { modifiers().list.push_back(modifier); }

void QuilloraTouch::removeModifier(const QuilloraTouchModifier* modifier) {
  std::erase_if(modifiers().list, [&](const auto& entry) { return !entry || entry == modifier; });
}

void QuilloraTouch::setModifiersEnabled(bool enabled) {
  modifiers().enabled = enabled;
  if (!enabled) Engine_SetRuler({});
}

bool QuilloraTouch::areModifiersEnabled() { return modifiers().enabled; }

QuilloraTouchModifier* QuilloraTouch::brushHandler() { return modifiers().brushHandler.get(); }

void QuilloraTouch::modify(QuilloraTouch& sample) {
  auto& all = modifiers();
  if (!all.enabled) return;
  if (sample.state == Began) {
    auto claims = [&](const auto& entry) { return entry && entry->shouldHandleBrushForTouch(sample); };
    const auto first = std::find_if(all.list.begin(), all.list.end(), claims);
    all.brushHandler = first == all.list.end() ? Weak<QuilloraTouchModifier>() : *first;
    Engine_SetRuler(rulerFor(all.brushHandler));
  }
  for (auto& entry : std::vector(all.list))
    if (entry) entry->modifyTouch(sample);
}

bool QuilloraTouch::isStrokeLed() {
  const auto& all = modifiers();
  return all.enabled && std::ranges::any_of(all.list, [](auto& entry) { return entry && entry->leadsStroke(); });
}

void QuilloraTouch::notifyViewFrameDidChangeFrom(QuilloraView& view, QRectF from, QRectF to) {
  for (auto& entry : std::vector(modifiers().list))
    if (entry) entry->viewFrameDidChangeFrom(view, from, to);
}
