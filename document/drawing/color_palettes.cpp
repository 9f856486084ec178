#include "document/drawing/color_palettes.h"

#include <QFileInfo>
#include <QLoggingCategory>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "services/app.h"
#include "services/plist.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.colors")

constexpr const char* fileName = "colors.plist";

Colors paletteFromPlist(const QVariant& value) {
  Colors colors;
  for (const QVariant& color : value.toList().mid(0, kMostColors))
    if (color.toList().size() == 3) colors.append(colorFromBytes(color.toList()));
  ColorPalettes::sortColors(colors);
  return colors;
}

std::vector<Colors> palettesFromPlist(const QVariant& value) {
  std::vector<Colors> palettes;
  for (const QVariant& palette : value.toList()) palettes.push_back(paletteFromPlist(palette));
  return palettes;
}

bool holdsPalettes(const QVariant& file) {
  const QVariantMap map = file.toMap();
  auto isList = [](const QVariant& value) { return value.typeId() == QMetaType::QVariantList; };
  return isList(file) || isList(map.value("colors")) || isList(map.value("currentColors"));
}

std::vector<Colors> bundledPalettes() {
  return palettesFromPlist(readPlistFile(app().bundle.path(fileName)).toMap().value("colors"));
}

double highest(const QColor& c) { return std::max({c.redF(), c.greenF(), c.blueF()}); }
double lowest(const QColor& c) { return std::min({c.redF(), c.greenF(), c.blueF()}); }

// What a colour is sorted by. Chromatic colours run round the wheel from a red with a trace of blue, the others from
// light to dark.
struct Rank {
  ColorClass kind;
  int luminosity;
  double angle, chroma;

  explicit Rank(const QColor& color) : luminosity(luminosityOfColor(color)), chroma(chromaOfColor(color)) {
    constexpr double turn = 2 * std::numbers::pi, start = 0.06;
    kind = ColorPalettes::classificationForChroma(chroma, luminosity);
    angle = hueOfColor(color) * std::numbers::pi / 180 + start;
    if (angle < 0) angle += turn;
    if (angle >= turn) angle -= turn;
  }
  bool operator<(const Rank& other) const {
    if (kind != other.kind) return kind < other.kind;
    if (kind == ColorClass::Chromatic)
      return std::tuple(angle, luminosity, chroma) < std::tuple(other.angle, other.luminosity, other.chroma);
    return std::tuple(-luminosity, angle, chroma) < std::tuple(-other.luminosity, other.angle, other.chroma);
  }
};

}  // namespace

// A colour read from a byte is a hair off its exact value; it must give the same byte again.
int byteOfComponent(double component) { return int(component * 255 + 1e-3); }

QVariantList bytesOfColor(const QColor& color) {
  return {byteOfComponent(color.redF()), byteOfComponent(color.greenF()), byteOfComponent(color.blueF())};
}

QColor colorFromBytes(const QVariantList& bytes) {
  auto component = [&](int i) { return std::clamp(bytes.value(i).toDouble() / 255, 0.0, 1.0); };
  return QColor::fromRgbF(component(0), component(1), component(2));
}

int luminosityOfColor(const QColor& color) { return int(255 * (highest(color) + lowest(color)) / 2 + 1e-3); }
double chromaOfColor(const QColor& color) { return std::floor(255 * highest(color) - 255 * lowest(color) + 1e-3); }

double hueOfColor(const QColor& color) {
  float r = color.redF(), g = color.greenF(), b = color.blueF();
  float most = std::max({r, g, b}), spread = most - std::min({r, g, b});
  if (spread == 0) return 0;
  if (most == r) return 60 * std::fmod((g - b) / spread, 6.f);
  return most == g ? 60 * ((b - r) / spread + 2) : 60 * ((r - g) / spread + 4);
}

QColor roundedColor(const QColor& color) {
  auto whole = [](double component) { return int(std::lround(component * 255)); };
  return {whole(color.redF()), whole(color.greenF()), whole(color.blueF())};
}

int indexOfColor(const Colors& colors, const QColor& color) {
  const QColor wanted = roundedColor(color);
  const auto place = std::find_if(colors.begin(), colors.end(), [&](auto& c) { return roundedColor(c) == wanted; });
  return place == colors.end() ? -1 : int(place - colors.begin());
}

ColorPalettes& ColorPalettes::shared() { return app().shared<ColorPalettes>(); }

void ColorPalettes::load() {
  if (std::exchange(loaded_, true)) return;
  QString file = app().files.documents + '/' + fileName;
  if (!QFileInfo::exists(file)) app().files.move(app().files.caches + '/' + fileName, file);
  QVariant stored = readPlistFile(QFileInfo::exists(file) ? file : app().bundle.path(fileName));
  if (!holdsPalettes(stored)) {
    // The next write would replace it, and with it what could still be rescued.
    const QString aside = file + ".damaged";
    qCWarning(log, "The palettes can't be read; their file is now %s", qPrintable(aside));
    app().files.remove(aside);
    damagedFileInPlace_ = !app().files.move(file, aside) && QFileInfo::exists(file);
    stored = readPlistFile(app().bundle.path(fileName));
  }

  auto putFirst = [this](const Colors& palette) {
    if (!palette.isEmpty()) palettes_.insert(palettes_.begin(), palette);
  };
  if (stored.typeId() == QMetaType::QVariantList) {  // the oldest form: one palette
    palettes_ = bundledPalettes();
    return putFirst(paletteFromPlist(stored));
  }
  QVariantMap map = stored.toMap();
  palettes_ = palettesFromPlist(map.value("colors"));
  index_ = map.value("index", -1).toInt();
  if (index_ < 0) putFirst(paletteFromPlist(map.value("currentColors")));
  if (index_ < 0 || index_ >= int(palettes_.size())) index_ = 0;
}

std::vector<Colors>& ColorPalettes::colors() {
  load();
  return palettes_;
}

int ColorPalettes::index() {
  load();
  return index_;
}

void ColorPalettes::setIndex(int index) {
  load();
  index_ = index;
}

Colors& ColorPalettes::colorsAtIndex(int index) { return colors().at(size_t(index)); }

Colors& ColorPalettes::currentColors() {
  if (auto document = QuilloraDocument::currentDocument(); document && document->state.hasOwnColors())
    return *document->state.colors;
  if (colors().empty()) {
    palettes_.push_back(defaultColors());
    index_ = 0;
  }
  if (index_ < 0 || index_ >= int(palettes_.size())) index_ = 0;
  return palettes_[size_t(index_)];
}

void ColorPalettes::write() {
  Colors& current = currentColors();
  sortColors(current);
  auto document = QuilloraDocument::currentDocument();
  if (document && !document->state.hasOwnColors()) document->state.colors = current;

  QVariantList palettes;
  for (const Colors& palette : colors()) {
    QVariantList bytes;
    for (const QColor& color : palette) bytes.append(QVariant(bytesOfColor(color)));
    palettes.append(QVariant(bytes));
  }
  const bool written =
      !damagedFileInPlace_ && app().files.write(app().files.documents + '/' + fileName,
                                                writePlist(QVariantMap{{"colors", palettes}, {"index", index_}}));
  if (written || std::exchange(failureTold_, true)) return;
  tell({.text = "Your palettes can't be saved. They are kept until you close the application."});
}

Colors ColorPalettes::defaultColors() {
  auto palettes = bundledPalettes();
  return palettes.empty() ? blackAndWhiteColors() : palettes.front();
}

Colors ColorPalettes::blackAndWhiteColors() { return {Qt::white, Qt::black}; }

void ColorPalettes::sortColors(Colors& colors) {
  std::stable_sort(colors.begin(), colors.end(), [](const QColor& a, const QColor& b) { return Rank(a) < Rank(b); });
}

ColorClass ColorPalettes::classificationForChroma(double chroma, int luminosity) {
  return luminosity < 30 || chroma < 30 ? ColorClass::DarkOrGrey : ColorClass::Chromatic;
}

void announceCurrentColors(void* sender) {
  auto document = QuilloraDocument::currentDocument();
  app().notices.post({kCreateColorPanel,
                      {},
                      {{"sender", QVariant::fromValue(sender)},
                       {"reset", true},
                       {"index0", document ? document->color0Index() : -1},
                       {"index1", document ? document->color1Index() : -1}}});
}
