#include "document/drawing/current_paper.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "document/drawing/drawing_state.h"
#include "engine/engine.h"
#include "services/app.h"
#include "services/logical_screen.h"

namespace {

using Color = std::array<float, 4>;

const char* const kNameKey = "QuilloraCurrentPaperGrain";
const char* const kColorKey = "QuilloraCurrentPaperColor";
const char* const kWidthKey = "QuilloraCurrentPaperWidth";
const char* const kHeightKey = "QuilloraCurrentPaperHeight";
const char* const kLastColorKey = "QuilloraLastPaperColor";
const char* const kFirstPaper = "finegrain.paper.png";
const std::string kPaperFolder = "papers/", kGrainFolder = "grains/";

constexpr CurrentPaper::Texture kOffered[] = {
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
constexpr Surface kSurfaces[] = {
    {"finegrain.paper.png", "finegrain.paper.png", "Paper 11 smooth.grain.pvr", "Paper 11 smooth.grey.pvr"},
    {"paper.fat.png", "watercolor2.paper.png", "paper.fat.grain.pvr", "paper.fat.grey.pvr"},
    {"canvas.paper.png", "canvas.paper.png", "canvas01.grain.pvr", "canvas01.grey.pvr"},
};

// In the defaults a colour is the bytes of three floats.
constexpr qsizetype kColorBytes = 3 * sizeof(float);

void storeColor(const char* key, const Color& color) {
  app().defaults.set(key, QByteArray(reinterpret_cast<const char*>(color.data()), kColorBytes));
}

Color storedColor(const char* key, const Color& otherwise) {
  const QByteArray bytes = app().defaults.value(key).toByteArray();
  if (bytes.size() != kColorBytes) return otherwise;
  Color color{1, 1, 1, 1};
  std::memcpy(color.data(), bytes.constData(), kColorBytes);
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

PaperChoice PaperChoice::fromProperties(const QVariantMap& properties) {
  const QColor color = colorFromBytes(properties.value("PaperColor").toList());
  return {checkedName(properties.value("Paper").toString()), {color.redF(), color.greenF(), color.blueF(), 1}};
}

QVariantMap PaperChoice::properties() const {
  return {{"Paper", name.isEmpty() ? "Plain" : name},
          {"PaperColor",
           QVariantList{byteOfComponent(color[0]), byteOfComponent(color[1]), byteOfComponent(color[2]), 255}}};
}

const PaperChoice& CurrentPaper::choice() const { return drawingOnCanvas().paper; }

void CurrentPaper::choose(const PaperChoice& choice) {
  drawingOnCanvas().paper = {checkedName(choice.name), choice.color};
}

void CurrentPaper::setPaper(bool record) {
  const auto& [name, color] = choice();
  for (const Surface& s : kSurfaces)
    if (name == s.name)
      return Engine_SetPaper(kPaperFolder + s.paper, color.data(), kGrainFolder + s.grain, kGrainFolder + s.grey, {},
                             record);
  Engine_SetPaper(name.isEmpty() ? "" : kPaperFolder + name.toStdString(), color.data(), "", "", {}, record);
}

void CurrentPaper::followEngine() {
  auto& [name, color] = drawingOnCanvas().paper;
  std::string picture, grain;
  Engine_GetPaper(picture, color.data(), grain);
  name = QString::fromStdString(picture).mid(qsizetype(kPaperFolder.size()));
  for (const Surface& s : kSurfaces)
    if (grain == kGrainFolder + s.grain) name = s.name;
}

QSizeF CurrentPaper::defaultPaperSize() {
  const Defaults& defaults = app().defaults;
  QSizeF stored(defaults.doubleForKey(kWidthKey), defaults.doubleForKey(kHeightKey));
  if (stored.width() >= 1 && stored.height() >= 1) return stored;
  QSizeF screen = sceneOf(app().device) * app().device.scale;
  return {std::max(screen.width(), screen.height()), std::min(screen.width(), screen.height())};
}

QString CurrentPaper::defaultPaperName() {
  QVariant stored = app().defaults.value(kNameKey);
  return stored.isValid() ? checkedName(stored.toString()) : QString(kFirstPaper);
}

Color CurrentPaper::getDefaultPaperColor() { return storedColor(kColorKey, {1, 1, 1, 1}); }

void CurrentPaper::storeDefaults(const PaperChoice& choice, QSizeF size) {
  Defaults& defaults = app().defaults;
  defaults.set(kNameKey, choice.name.isNull() ? QString("") : choice.name);
  storeColor(kColorKey, choice.color);
  defaults.set(kWidthKey, size.width());
  defaults.set(kHeightKey, size.height());
  defaults.synchronize();
}

Color CurrentPaper::lastColor() { return storedColor(kLastColorKey, {230 / 255.f, 190 / 255.f, 130 / 255.f, 1}); }

void CurrentPaper::storeLastColor(const Color& color) { storeColor(kLastColorKey, color); }

std::span<const CurrentPaper::Texture> CurrentPaper::textures() { return kOffered; }

int CurrentPaper::indexOfPaperName(const QString& name) {
  auto found = std::ranges::find_if(kOffered, [&](const Texture& texture) { return name == texture.name; });
  return found == std::end(kOffered) ? 0 : int(found - kOffered);
}
