#include "document/current_paper.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/engine.h"
#include "services/app.h"

namespace {

using Color = std::array<float, 4>;

const char* const nameKey = "QuilloraCurrentPaperGrain";
const char* const colorKey = "QuilloraCurrentPaperColor";
const char* const widthKey = "QuilloraCurrentPaperWidth";
const char* const heightKey = "QuilloraCurrentPaperHeight";
const char* const lastColorKey = "QuilloraLastPaperColor";
const char* const firstPaper = "finegrain.paper.png";
const std::string paperFolder = "papers/", grainFolder = "grains/";

constexpr CurrentPaper::Texture offered[] = {
    {"", "Plain"},
    {"finegrain.paper.png", "Fine grain"},
    {"legrandbloc.paper.png", "Drawing block"},
    {"watercolor.paper.png", "Watercolour"},
    {"Recycle paper 01.png", "Recycled"},
    {"cardboard paper 02.png", "Cardboard"},
    {"Wood paper 03.png", "Wood"},
    {"watercolor2.paper.png", "Cold pressed"},
    {"smallgrain.paper.png", "Small grain"},
    {"canvas.paper.png", "Canvas"},
    {"paper.pattern.line.png", "Lines"},
    {"paper.pattern.square.png", "Squares"},
    {"paper.pattern.dot.png", "Dots"},
    {"paper.pattern.tollen.png", "Pattern"},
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

// In the defaults a colour is the bytes of three floats.
constexpr qsizetype colorBytes = 3 * sizeof(float);

void storeColor(const char* key, const Color& color) {
  app().defaults.set(key, QByteArray(reinterpret_cast<const char*>(color.data()), colorBytes));
}

Color storedColor(const char* key, const Color& otherwise) {
  const QByteArray bytes = app().defaults.value(key).toByteArray();
  if (bytes.size() != colorBytes) return otherwise;
  Color color{1, 1, 1, 1};
  std::memcpy(color.data(), bytes.constData(), colorBytes);
  for (float& part : color) {
    if (!std::isfinite(part)) return otherwise;
    part = std::clamp(part, 0.f, 1.f);
  }
  return color;
}

// Names come from packages and from the defaults, and become part of a path.
QString checkedName(const QString& name) {
  const QString plain = name == "Plain" ? QString() : Files::plainName(name);
  const Bundle& bundle = app().bundle;
  const bool lacksEnding = !plain.isEmpty() && bundle.path(plain).isEmpty() && !bundle.path(plain, "png").isEmpty();
  return lacksEnding ? plain + ".png" : plain;
}

}  // namespace

CurrentPaper& CurrentPaper::shared() { return app().shared<CurrentPaper>(); }

void CurrentPaper::setPaperName(const QString& name) { name_ = checkedName(name); }

void CurrentPaper::choose(const PaperChoice& choice) {
  setPaperName(choice.name);
  paperColor = choice.color;
}

void CurrentPaper::setPaper(bool record) {
  for (const Surface& s : surfaces)
    if (name_ == s.name)
      return Engine_SetPaper(paperFolder + s.paper, paperColor.data(), grainFolder + s.grain, grainFolder + s.grey, {},
                             record);
  Engine_SetPaper(name_.isEmpty() ? "" : paperFolder + name_.toStdString(), paperColor.data(), "", "", {}, record);
}

void CurrentPaper::followEngine() {
  std::string picture, grain;
  Engine_GetPaper(picture, paperColor.data(), grain);
  name_ = QString::fromStdString(picture).mid(qsizetype(paperFolder.size()));
  for (const Surface& s : surfaces)
    if (grain == grainFolder + s.grain) name_ = s.name;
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
  return stored.isValid() ? checkedName(stored.toString()) : QString(firstPaper);
}

Color CurrentPaper::getDefaultPaperColor() { return storedColor(colorKey, {1, 1, 1, 1}); }

void CurrentPaper::storeDefaults(const PaperChoice& choice, QSizeF size) {
  Defaults& defaults = app().defaults;
  defaults.set(nameKey, choice.name.isNull() ? QString("") : choice.name);
  storeColor(colorKey, choice.color);
  defaults.set(widthKey, size.width());
  defaults.set(heightKey, size.height());
  defaults.synchronize();
}

Color CurrentPaper::lastColor() { return storedColor(lastColorKey, {230 / 255.f, 190 / 255.f, 130 / 255.f, 1}); }

void CurrentPaper::storeLastColor(const Color& color) { storeColor(lastColorKey, color); }

std::span<const CurrentPaper::Texture> CurrentPaper::textures() { return offered; }

int CurrentPaper::indexOfPaperName(const QString& name) {
  auto found = std::ranges::find_if(offered, [&](const Texture& texture) { return name == texture.name; });
  return found == std::end(offered) ? 0 : int(found - offered);
}
