#include "ui/tools/brush_size_box.h"

#include <QFile>
#include <QXmlStreamReader>

#include "services/app.h"
#include "ui/common/button.h"
#include "ui/tools/brush_popup.h"

namespace {
constexpr double kWidth = 54;
const QColor kNewBadge(216, 226, 255);

// Presets that carry a badge until they have been tried once.
const QStringList kNewPresets{"marker.stipple.01.xml", "penbrush.02.taper.xml", "paint.05.chinese.xml",
                              "watercolor.chinese.ink.xml"};
const QString kUsedTools = "QuilloraUsedTools", kCurrentTool = "QuilloraCurrentTool";

bool remembersAsStartUpTool(const QString& key) {
  return !QStringList{"eraser", "smudge", "cutter", "ruler"}.contains(key);
}

Image tipImage(const QString& file) {
  const QString path = app().bundle.path(file, {}, "tips.universel");
  return path.isEmpty() ? Image() : Image(QImage(path), 2);
}

class Hairline : public View {
 public:
  using View::View;
  void drawRect(QPainter& painter) override { painter.fillRect(bounds(), app().bundle.color("line")); }
};
}  // namespace

QString presetAttribute(const PresetName& preset, const QString& attribute) {
  QFile file(app().bundle.path(preset.path()));
  if (!file.open(QIODevice::ReadOnly)) return {};
  QXmlStreamReader xml(&file);
  while (!xml.atEnd())
    if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"Preset")
      return xml.attributes().value(attribute).toString();
  return {};
}

const TipsTable& QuilloraBrushSizeBoxViewController::presets() {
  struct Table {
    TipsTable groups;
    Table() {
      QFile file(app().bundle.path("TollenTips.csv", {}, "tips.universel"));
      if (file.open(QIODevice::ReadOnly)) groups = parseTips(file.readAll());
    }
  };
  return app().shared<Table>().groups;
}

std::pair<Image, Image> QuilloraBrushSizeBoxViewController::brushTipImagePairForToolName(const QString& entry,
                                                                                         int number) {
  if (tipKind(entry) == TipKind::Ruler) return {imageNamed("tip." + entry), imageNamed("tip." + entry + ".on")};
  auto image = [&](const char* state) {
    const QString tip = presetAttribute(PresetName::fromFile(entry), "tipImage");
    Image own = tip.isEmpty() ? Image() : tipImage(tip + "." + state + ".png");
    if (own.isNull()) own = tipImage(QString("tip.%1.%2.png").arg(number, 2, 10, QChar('0')).arg(state));
    return own.isNull() ? tipImage(QString("tip.02.%1.png").arg(state)) : own;
  };
  return {image("off"), image("on")};
}

QuilloraBrushSizeBoxViewController::QuilloraBrushSizeBoxViewController(const QString& key)
    : key_(key), group_(presets().value(key)), layout_(layoutTips(group_.entries)) {
  iPad_frame = iPhone_frame = QRectF(0, 0, kWidth, layout_.height);
  const bool phone = app().device.isPhone();
  animationData = {0.2, 0.2, phone ? QPointF(0, 67) : QPointF(-110, 0), phone ? QPointF(0, 67) : QPointF(-190, 0)};
  loadPreselectedBrushSize();
  lastSelectedTool = preselectBrushSize_;
}

QuilloraBrushSizeBoxViewController::~QuilloraBrushSizeBoxViewController() = default;

void QuilloraBrushSizeBoxViewController::pushBox(Ref<QuilloraBrushSizeBoxViewController> box, View& host,
                                                 QPointF position, int index,
                                                 Delegate<DrawingPimmSettingsUpdater> updater, bool popAnimated) {
  box->iPad_frame.moveTop(position.y() - box->layout_.emptyOffset);
  DrawingPimmBoxSystemViewController::pushBox(box, host, index, updater, popAnimated);
}

QString QuilloraBrushSizeBoxViewController::indexKey() const { return kCurrentTool + "." + key_; }
QString QuilloraBrushSizeBoxViewController::multiplyKey() const {
  return "QuilloraBrushSizeBoxViewController." + key_ + ".multiply";
}

void QuilloraBrushSizeBoxViewController::loadPreselectedBrushSize() {
  const int standard = std::max<int>(0, group_.entries.indexOf(group_.standard));
  const QVariant stored = app().defaults.value(indexKey());
  if (!stored.isValid()) {
    preselectBrushSize_ = standard;
    return;
  }
  const qint64 index = stored.toLongLong();
  preselectBrushSize_ = index < 0 || index >= group_.entries.size() ? 0 : int(index);
  const TipKind kind = tipKind(group_.entries.value(preselectBrushSize_));
  if (kind != TipKind::Preset && kind != TipKind::Ruler) preselectBrushSize_ = standard;
}

void QuilloraBrushSizeBoxViewController::loadCurrentPreset() {
  const PresetName preset = PresetName::fromFile(currentPreset());
  if (preset.isEmpty() || key_ == "ruler") return;
  if (remembersAsStartUpTool(key_)) app().defaults.set(kCurrentTool, key_);
  app().defaults.set(indexKey(), lastSelectedTool);
  updater->loadPreset(preset.bare, !key_.contains("eraser"));
  updater->compositeLayersWithMode(isMultiplyEnable() ? 5 : 0);
}

void QuilloraBrushSizeBoxViewController::selectAtOpening() {
  isOpeningSelection = true;
  loadCurrentPreset();
}

void QuilloraBrushSizeBoxViewController::preselectBrushWithoutPushingBox(
    Delegate<DrawingPimmSettingsUpdater> newUpdater) {
  if (!updater) updater = newUpdater;
  loadPreselectedBrushSize();
  lastSelectedTool = preselectBrushSize_;
  selectAtOpening();
}

bool QuilloraBrushSizeBoxViewController::setDefault() {
  const QVariant stored = app().defaults.value(kCurrentTool);
  const QString startUp = app().device.isPhone() ? "pen" : stored.isValid() ? stored.toString() : "penbrush";
  if (startUp != key_) return DrawingPimmBoxSystemViewController::setDefault();
  selectAtOpening();
  return true;
}

bool QuilloraBrushSizeBoxViewController::canSetMultiply() const {
  return !QStringList{"pencil", "smudge", "eraser", "cutter"}.contains(key_);
}

bool QuilloraBrushSizeBoxViewController::isMultiplyEnable() const {
  if (key_ == "eraser" || key_ == "smudge") return false;
  const QVariant stored = app().defaults.value(multiplyKey());
  return stored.isValid() ? stored.toBool() : key_ == "marker" || key_ == "watercolor";
}

void QuilloraBrushSizeBoxViewController::setMultiply(bool multiply) {
  drawingScreen()->showHelp("help.inkblending");
  app().defaults.set(multiplyKey(), multiply);
  loadCurrentPreset();
}

void QuilloraBrushSizeBoxViewController::loadView() {
  auto root = make<View>(QRectF(0, 0, kWidth, layout_.height));
  root->setBackgroundColor(app().bundle.color("panel"));
  root->setCornerRadius(10);
  root->setMaskedCorners(TopRightCorner | BottomRightCorner);
  root->setShadow({QColor(0, 0, 0, 26), 3, {}});
  int presetNumber = 1;
  for (int index = 0; index < group_.entries.size(); ++index) addEntry(*root, index, presetNumber);
  setView(root);
}

void QuilloraBrushSizeBoxViewController::addEntry(View& root, int index, int& presetNumber) {
  const QString& entry = group_.entries[index];
  const TipKind kind = tipKind(entry);
  const double y = layout_.tops[index];

  auto button = [&](QRectF frame, const Image& off, const Image& on, const char* name, auto action) {
    auto made = make<DrawingPimmButton>(frame);
    made->setTag(index);
    made->setAddCircle(false);
    made->setImage(off, Control::Normal);
    for (int state : {Control::Highlighted, Control::Selected, Control::Disabled}) made->setImage(on, state);
    made->on(Control::UpInside, this, name, action);
    root.addSubview(made);
    return made;
  };

  switch (kind) {
    case TipKind::Empty:
      return;
    case TipKind::Separator:
      root.addSubview(make<Hairline>(QRectF(10, y + 7, kWidth - 20, 1)));
      return;
    case TipKind::Settings:
      button({7, y, 40, 40}, imageNamed("tip.settings.off"), imageNamed("tip.settings.off").tinted(app().bundle.color("accent")), "settings",
             [this] { settings(); });
      return;
    case TipKind::Help:
      button({0, y - 7, kWidth, 54}, imageNamed("fm.bt.help.OFF"), imageNamed("fm.bt.help.ON"), "help",
             [this] { drawingScreen()->showHelp("help." + key_); });
      return;
    case TipKind::Multiply: {
      auto made = button({0, y, kWidth, 40}, imageNamed("ql20.blending.normal.32"),
                         imageNamed("ql20.blending.darken.32").tinted(app().bundle.color("accent")), "selectButton",
                         [this](Control& sender) {
                           setMultiply(!isMultiplyEnable());
                           sender.setSelected(isMultiplyEnable());
                         });
      made->setSelected(isMultiplyEnable());
      made->setHidden(key_ == "cutter");
      return;
    }
    case TipKind::Preset:
    case TipKind::Ruler:
      break;
  }

  if (kNewPresets.contains(entry) && !app().defaults.value(kUsedTools).toStringList().contains(entry)) {
    auto badge = make<View>(QRectF(7, y + 2, 40, 36));
    badge->setBackgroundColor(kNewBadge);
    badge->setCornerRadius(8);
    badge->setTag(~index);
    badge->setUserInteractionEnabled(false);
    root.addSubview(badge);
  }
  const auto [off, on] = brushTipImagePairForToolName(entry, presetNumber++);
  const bool ruler = key_ == "ruler";
  auto made =
      button({0, y, kWidth, 40}, off, on, ruler ? "selectRuler" : "selectButton", [this, ruler](Control& sender) {
        auto& pressed = static_cast<DrawingPimmButton&>(sender);
        ruler ? selectRuler(pressed) : selectButton(pressed);
      });
  made->setHidden(key_ == "cutter");
  if (!ruler && index == lastSelectedTool) {
    made->setSelected(true);
    currentButton_ = made;
  }
}

void QuilloraBrushSizeBoxViewController::selectButton(DrawingPimmButton& button) {
  if (currentButton_ == &button) return openEditor();  // a second tap on the chosen preset
  lastSelectedTool = int(button.tag());
  if (View* badge = view().viewWithTag(~button.tag())) {
    app().defaults.set(kUsedTools, app().defaults.value(kUsedTools).toStringList() << currentPreset());
    badge->removeFromSuperview();
  }
  if (currentButton_) currentButton_->setSelected(false);
  button.setSelected(true);
  currentButton_ = &button;
  // Beside the open brush settings the box stays, so that presets can be compared.
  if (app().device.isPhone() || !FullScreenPastelPopupViewController::currentViewController())
    popCurrentBoxAnimated(true);
  loadCurrentPreset();
}

void QuilloraBrushSizeBoxViewController::selectRuler(DrawingPimmButton& button) {
  popCurrentBoxAnimated(true);
  updater->loadRuler(group_.entries.value(int(button.tag())).section('.', -1));
}

void QuilloraBrushSizeBoxViewController::openEditor() {
  updater->openEditorForPreset(PresetName::fromFile(currentPreset()).bare);
}

void QuilloraBrushSizeBoxViewController::settings() {
  if (auto* popup = FullScreenPastelPopupViewController::currentViewController()) {
    popup->removeFromScreen();
  } else {
    drawingScreen()->showPastelSettingsPopup();
    drawingScreen()->showDials(false);
  }
}
