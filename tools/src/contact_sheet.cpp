// libraries: engine kit
// Every shipped brush on one sheet, drawn by the engine itself:
//
//   contact_sheet [--white | --blind] OUT.png [beginning of a preset's name …]
//
// Each brush draws on white, on toned paper and over paint. Upper row: a pen with rising pressure, its hatching, a
// patch, a wave, a ring and a dot. Lower row: a finger, then a pen that is held flat. Smudges and erasers find paint
// everywhere.
//
// --white leaves out the toned paper and the paint. --blind also shuffles the brushes, numbers them and prints the key:
// somebody else should be able to name each tool from its strokes.
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <random>

#include "tools/src/drawing_hand.h"

namespace {

constexpr int kScale = 2;  // pixels in a point
constexpr int kPanel = 250, kHeight = 176;
constexpr int kCaption = 14;
constexpr double kTurn = 2 * std::numbers::pi;

using Path = DrawingHand::Path;
using Point = DrawingHand::Point;
using Grip = DrawingHand::Grip;

const QColor kBlue(32, 66, 120), kRed(196, 48, 40), kOchre(238, 174, 28), kGreen(60, 130, 96);

void DrawSamples(DrawingHand& sheet, double left) {
  const DrawingHand::Pressure rising = [](double t) { return 0.06 + 0.94 * t; };
  const DrawingHand::Pressure even = [](double) { return 0.5; };
  const auto swell = [](double t) { return 0.15 + 0.75 * std::sin(t * kTurn / 2); };
  const auto line = [left](double x0, double y0, double x1, double y1) {
    return Path([=](double t) { return Point{left + x0 + (x1 - x0) * t, y0 + (y1 - y0) * t}; });
  };
  sheet.Color(kBlue);
  sheet.Stroke(
      Grip::Pen,
      [=](double t) {
        return Point{left + 14 + 100 * t, 54 - 34 * std::sin(t * kTurn * 0.95)};
      },
      700, rising);
  sheet.Color(kRed);
  for (int i = 0; i < 7; ++i) sheet.Stroke(Grip::Pen, line(124 + 7 * i, 44, 142 + 7 * i, 14), 160, swell);
  sheet.Color(kOchre);
  sheet.Stroke(
      Grip::Pen,
      [=](double t) {
        const double row = t * 6, phase = row - std::floor(row), x = int(row) % 2 ? 1 - phase : phase;
        return Point{left + 194 + 44 * std::min(1., x), 16 + 5 * row};
      },
      1600, even);
  sheet.Stroke(
      Grip::Pen,
      [=](double t) {
        return Point{left + 124 + 52 * t, 76 + 8 * std::sin(t * kTurn * 4)};
      },
      700, even);
  sheet.Color(kBlue);
  sheet.Stroke(
      Grip::Pen,
      [=](double t) {
        return Point{left + 208 + 17 * std::cos(t * kTurn * 0.93), 76 + 17 * std::sin(t * kTurn * 0.93)};
      },
      600, swell);
  sheet.Tap({left + 238, 92});
  sheet.Stroke(Grip::Pen, line(176, 14, 246, 40), 400, even);  // through the fresh patch

  sheet.Color(kGreen);
  sheet.Stroke(
      Grip::Finger,
      [=](double t) {
        return Point{left + 14 + 96 * t * (0.4 + 0.6 * t), 132 - 18 * std::sin(t * kTurn)};
      },
      450, even);
  for (int i = 0; i < 4; ++i) sheet.Stroke(Grip::Finger, line(124 + 8 * i, 150, 136 + 8 * i, 118), 120, even);
  sheet.Tap({left + 174, 134});
  sheet.Color(kBlue);
  sheet.Stroke(
      Grip::FlatPen,
      [=](double t) {
        return Point{left + 188 + 48 * t, 138 - 14 * std::sin(t * kTurn)};
      },
      400, even);
}

QImage Ground(int width) {
  QImage ground(width * kScale, kHeight * kScale, QImage::Format_RGB32);
  ground.fill(Qt::white);
  QPainter painter(&ground);
  painter.scale(kScale, kScale);
  painter.fillRect(kPanel, 0, kPanel, kHeight, QColor(196, 178, 150));
  return ground;
}

// Flat paint: stripes under the third panel, or under all of them.
QImage Paint(int width, bool everywhere) {
  QImage paint(width * kScale, kHeight * kScale, QImage::Format_ARGB32_Premultiplied);
  paint.fill(Qt::transparent);
  QPainter painter(&paint);
  painter.scale(kScale, kScale);
  const QColor colors[] = {kOchre, kGreen, kRed, kBlue, QColor(40, 40, 44), QColor(240, 236, 226)};
  for (int panel = everywhere ? 0 : 2; panel < 3; ++panel)
    for (int i = 0; i < 6; ++i) painter.fillRect(panel * kPanel + 4 + i * 41, 8, 37, kHeight - 20, colors[i]);
  return paint;
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  std::vector<std::string> words(argv + 1, argv + argc);
  const bool blind = std::erase(words, "--blind"), white = std::erase(words, "--white") || blind;
  if (words.empty())
    return std::fprintf(stderr, "contact_sheet [--white | --blind] OUT.png [beginning of a preset's name …]\n"), 2;
  std::vector<std::string> presets = DrawingHand::Presets({words.begin() + 1, words.end()});
  if (blind) std::ranges::shuffle(presets, std::random_device());
  const int count = int(presets.size()), panels = white ? 1 : 3, width = panels * kPanel;
  const int columns = white ? 4 : count > 6 ? 2 : 1, rows = (count + columns - 1) / columns;
  QImage picture(columns * width * kScale, rows * (kHeight + kCaption) * kScale, QImage::Format_RGB32);
  picture.fill(Qt::white);
  QPainter painter(&picture);
  painter.scale(kScale, kScale);
  painter.setFont(QFont("Cabin", 10));
  DrawingHand sheet(width, kHeight, kScale);
  for (int i = 0; i < count; ++i) {
    const std::string& name = presets[i];
    const bool needsPaint =
        name.starts_with("smudge") || name.starts_with("eraser") || name.starts_with("pixelator.02");
    sheet.Dry();
    sheet.Lay(Ground(width), 0);
    sheet.Lay(Paint(width, needsPaint), 1);
    if (!sheet.Load(name)) std::fprintf(stderr, "%s can't be loaded.\n", name.c_str());
    for (int panel = 0; panel < panels; ++panel) DrawSamples(sheet, panel * kPanel);
    sheet.Dry();
    const int x = i % columns * width, y = i / columns * (kHeight + kCaption);
    if (blind) std::printf("%d %s\n", i + 1, name.c_str());
    painter.drawText(x + 6, y + kCaption - 3, blind ? QString::number(i + 1) : QString::fromStdString(name));
    painter.drawImage(QRectF(x, y + kCaption, width, kHeight), sheet.Picture());
  }
  painter.end();
  return picture.save(words[0].c_str()) ? 0 : 1;
}
