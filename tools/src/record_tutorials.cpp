// Makes the movies and pictures of the gallery's information folders with the program itself; needs ffmpeg. Run it
// again when the screens have changed: tools/record_tutorials assets/communication
// libraries: screens
#include <QApplication>
#include <QProcess>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "tests/support/sample_drawings.h"
#include "tests/support/screens/application.h"
#include "ui/drawing/screen_layout.h"

namespace {
using Way = QList<Stage::PenPoint>;
constexpr int kFramesPerSecond = 20, kQuality = 85;
constexpr double kPi = std::numbers::pi;
constexpr int kSampleColors[] = {5, 0, 11, 9, 7}, kPetalColor = 11, kLeafColor = 6;  // rows of the colour bar

// Photographs the stage as its clock runs, with a disc where a finger is.
class Recorder : public Object {
 public:
  Recorder(Stage& stage, const QString& file) : stage_(stage) {
    const QString options =
        "-y -v error -f rawvideo -pix_fmt bgra -s 1024x768 -r %1 -i - -c:v libx264 "
        "-pix_fmt yuv420p -crf 27 -movflags +faststart";
    encoder_.start("ffmpeg", options.arg(kFramesPerSecond).split(' ') << file);
    loop().every(1.0 / kFramesPerSecond, this, "frame", [this] { addFrame(); });
  }
  void tap(QPointF point, double then = 0.6) {
    finger_ = point;
    stage_.wait(0.3);
    stage_.tap(point);
    stage_.wait(0.1);
    finger_.reset();
    stage_.wait(then);
  }
  [[nodiscard]] bool finish() {
    loop().cancel(this);
    encoder_.closeWriteChannel();
    return encoder_.waitForFinished(-1) && encoder_.exitCode() == 0;
  }

 private:
  void addFrame() {
    QImage frame = stage_.photo().convertToFormat(QImage::Format_RGB32);
    if (finger_) {
      QPainter painter(&frame);
      painter.setRenderHint(QPainter::Antialiasing);
      painter.setPen(QPen(Qt::white, 2));
      painter.setBrush(QColor(8, 128, 254, 110));
      painter.drawEllipse(*finger_, 24, 24);
    }
    encoder_.write(reinterpret_cast<const char*>(frame.constBits()), frame.sizeInBytes());
    while (encoder_.bytesToWrite() > 0 && encoder_.waitForBytesWritten()) continue;
  }
  Stage& stage_;
  QProcess encoder_;
  std::optional<QPointF> finger_;
};

// Pressed hardest in its middle.
Way stroke(const std::function<QPointF(double share)>& place, double force = 0.9) {
  Way way;
  for (int i = 0; i <= 40; ++i) way << Stage::PenPoint{place(i / 40.0), 0.1 + (force - 0.1) * std::sin(kPi * i / 40)};
  return way;
}

Way wave(double y, double height, double phase, double force = 0.9) {
  return stroke([=](double t) { return QPointF(250 + 560 * t, y + height * std::sin(2 * kPi * t + phase)); }, force);
}

Way petal(QPointF heart, double angle, double length) {
  return stroke([=](double t) {
    const double reach = length * std::sin(kPi * t), turn = angle + (t - 0.5) * 0.95;
    return heart + QPointF(std::cos(turn), std::sin(turn)) * reach;
  });
}

QPointF toolPlace(const QString& key) {
  const auto slot = std::ranges::find_if(kToolSlots, [&](const ToolSlot& tool) { return key == tool.key; });
  return toolFrame(int(slot - std::begin(kToolSlots))).center() + QPointF(0, 56);
}

QPointF colorPlace(int row) { return {999, 138.0 + 40 * row}; }
constexpr QPointF kColorButton(27, 688), kPin(999, 98);

bool drawSample(const QString& tool, const QString& folder) {
  Stage stage({.scale = 2});
  startApplication(stage);
  for (QPointF control : {toolPlace("pen"), toolPlace(tool), kColorButton, kPin}) {  // a second tap would open its box
    stage.tap(control);
    stage.wait(0.6);
  }
  for (int i = 0; i < 5; ++i) {
    stage.tap(colorPlace(kSampleColors[i]));
    stage.wait(0.3);
    stage.pen(wave(270 + 57 * i, 60, 0.5 * i, 0.4 + 0.15 * i), 0.5);
    stage.wait(0.3);
  }
  stage.wait(1);
  const QImage sample = stage.photo().copy(2 * 210, 2 * 144, 2 * 640, 2 * 480);
  return sample.scaled(1024, 768, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
      .save(folder + '/' + tool + ".jpg", nullptr, kQuality);
}

bool recordStrokes(const QString& name) {
  Stage stage;
  startApplication(stage);
  stage.pen({{{0, 767}}});  // the notice that a pen is there comes and goes before the movie
  stage.wait(4);
  const auto movie = make<Recorder>(stage, name + ".mp4");
  const QPointF heart(540, 300);
  movie->tap(toolPlace("pen"));
  stage.pen(stroke([=](double t) { return heart + QPointF(40 * std::sin(kPi * t), 380 * t); }), 0.6);
  for (int i = 0; i < 6; ++i) stage.pen(petal(heart, kPi / 3 * i, 170), 0.45);
  movie->tap(toolPlace("watercolor"));
  movie->tap(kColorButton);
  movie->tap(colorPlace(kPetalColor));
  for (int i = 0; i < 6; ++i) stage.pen(petal(heart, kPi / 3 * i, 135), 0.4);
  movie->tap(kColorButton);
  movie->tap(colorPlace(kLeafColor));
  for (double angle : {-0.5, kPi + 0.5}) stage.pen(petal(heart + QPointF(30, 320), angle, 140), 0.4);
  stage.wait(1);
  return movie->finish() && stage.photo().save(name + ".jpg", nullptr, kQuality);
}

bool recordFolders(const QString& name) {
  Stage stage;
  addSampleFolder("Amsterdam", "color__4", 3);
  addSampleFolder("Garden studies", "pattern__2", 9);
  startApplication(stage).viewController().openGallery();
  stage.wait(1.5);
  if (!stage.photo().save(name + ".jpg", nullptr, kQuality)) return false;
  const auto movie = make<Recorder>(stage, name + ".mp4");
  stage.wait(0.5);
  movie->tap({60, 33}, 1);      // back to the covers
  movie->tap({930, 364}, 1);    // the next one
  movie->tap({512, 280}, 1.2);  // it opens
  movie->tap({510, 250}, 1.5);  // and so does a drawing
  return movie->finish();
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  if (argc != 2) return std::fputs("tools/record_tutorials assets/communication\n", stderr), 1;
  const QString tools = QString(argv[1]) + "/QuilloraTool", tutorials = QString(argv[1]) + "/QuilloraTutorials";
  bool made = recordStrokes(tutorials + "/strokes") && recordFolders(tutorials + "/folders");
  for (const char* tool : {"pencil", "penbrush", "marker", "pastel", "watercolor", "airbrush"})
    made = made && drawSample(tool, tools);
  return made ? 0 : 1;
}
