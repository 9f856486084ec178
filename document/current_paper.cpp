#include "document/current_paper.h"

#include <algorithm>
#include <cstring>

#include "engine/engine.h"
#include "services/app.h"

namespace {

const char* const nameKey = "QuilloraCurrentPaperGrain";
const char* const colorKey = "QuilloraCurrentPaperColor";  // three floats
const char* const widthKey = "QuilloraCurrentPaperWidth";
const char* const heightKey = "QuilloraCurrentPaperHeight";
const char* const firstPaper = "finegrain.paper.png";

const std::array<const char*, CurrentPaper::paperCount> row = {
    "",
    "finegrain.paper.png",
    "legrandbloc.paper.png",
    "watercolor.paper.png",
    "Recycle paper 01.png",
    "cardboard paper 02.png",
    "Wood paper 03.png",
    "watercolor2.paper.png",
    "smallgrain.paper.png",
    "canvas.paper.png",
    "paper.pattern.line.png",
    "paper.pattern.square.png",
    "paper.pattern.dot.png",
    "paper.pattern.tollen.png",
    "",
    "",
};

// Papers whose grain the brushes feel.
struct Surface {
  const char *name, *paper, *grain, *grey;
};
constexpr Surface surfaces[] = {
    {"finegrain.paper.png", "finegrain.paper.png", "Paper 11 smooth.grain.pvr", "Paper 11 smooth.grey.pvr"},
    {"paper.fat.png", "watercolor2.paper.png", "paper.fat.grain.pvr", "paper.fat.grey.pvr"},
    {"canvas.paper.png", "canvas.paper.png", "canvas01.grain.pvr", "canvas01.grey.pvr"},
};

}  // namespace

CurrentPaper& CurrentPaper::shared() { return app().shared<CurrentPaper>(); }

void CurrentPaper::setPaperName(const QString& name) {
  name_ = name == "Plain" ? QString() : Files::plainName(name);
  const Bundle& bundle = app().bundle;  // some callers leave the ending out
  if (!name_.isEmpty() && bundle.path(name_).isEmpty() && !bundle.path(name_, "png").isEmpty()) name_ += ".png";
}

void CurrentPaper::exchange(Sheet& other) {
  std::swap(sent_, other);
  name_ = sent_.name;
  paperColor = sent_.color;
}
void CurrentPaper::undone() {
  if (steps_ > 0) exchange(others_[--steps_]);
}
void CurrentPaper::redone() {
  if (steps_ < others_.size()) exchange(others_[steps_++]);
}

void CurrentPaper::setPaper(bool record) {
  if (record) {
    others_.resize(steps_++);
    others_.push_back(sent_);
  }
  sent_ = {name_, paperColor};
  if (name_.isEmpty()) return Engine_SetPaper("", paperColor.data(), "", "", {}, record);
  for (const Surface& s : surfaces)
    if (name_ == s.name)
      return Engine_SetPaper(std::string("papers/") + s.paper, paperColor.data(), std::string("grains/") + s.grain,
                             std::string("grains/") + s.grey, {}, record);
  Engine_SetPaper("papers/" + name_.toStdString(), paperColor.data(), "", "", {}, record);
}

QSizeF CurrentPaper::defaultPaperSize() {
  const Defaults& defaults = app().defaults;
  QSizeF stored(defaults.doubleForKey(widthKey), defaults.doubleForKey(heightKey));
  if (stored.width() >= 1 && stored.height() >= 1) return stored;
  QSizeF screen = app().device.screen * app().device.scale;
  return {std::max(screen.width(), screen.height()), std::min(screen.width(), screen.height())};
}

QString CurrentPaper::defaultPaperName() {
  QVariant stored = app().defaults.value(nameKey);
  return stored.isValid() ? stored.toString() : QString(firstPaper);
}

std::array<float, 4> CurrentPaper::getDefaultPaperColor() {
  std::array<float, 4> color{1, 1, 1, 1};
  QByteArray stored = app().defaults.value(colorKey).toByteArray();
  if (stored.size() == 3 * sizeof(float)) std::memcpy(color.data(), stored.constData(), 3 * sizeof(float));
  return color;
}

void CurrentPaper::loadDefaults() {
  setPaperName(defaultPaperName());
  paperColor = getDefaultPaperColor();
  paperSize = defaultPaperSize();
}

void CurrentPaper::storeDefaults() const {
  Defaults& defaults = app().defaults;
  defaults.set(nameKey, name_.isNull() ? QString("") : name_);
  defaults.set(colorKey, QByteArray(reinterpret_cast<const char*>(paperColor.data()), 3 * sizeof(float)));
  defaults.set(widthKey, paperSize.width());
  defaults.set(heightKey, paperSize.height());
  defaults.synchronize();
}

QString CurrentPaper::paperNameAtIndex(int index) { return index >= 0 && index < paperCount ? row[size_t(index)] : ""; }

int CurrentPaper::indexOfPaperName(const QString& name) {
  auto found = std::find(row.begin(), row.end(), name);
  return found == row.end() ? 0 : int(found - row.begin());
}
