#include "ui/tools/brush_size_box.h"

#include <QFile>
#include <QXmlStreamReader>

#include "services/app.h"
#include "ui/common/look.h"
#include "ui/tools/brush_popup.h"
#include "ui/tools/brush_settings.h"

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
  app().notices.observe(QuilloraSettings::kDidChange, this, "blending", [this](const Notice& notice) {
    if (notice.info.contains("blending")) compositingModeDidChange(notice.info.value("blending").toInt() != 0);
  });
  FullScreenPastelPopupViewController::shownChanged().connect(this, "settings", [this](bool shown) {
    if (settingsButton_) settingsButton_->setSelected(shown);
  });
}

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
  // A brush that couldn't be loaded leaves the last tool in hand, with its ink.
  if (PresetName::fromFile(drawingScreen()->previousPreset()) == preset)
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
  if (!takesInkBlending(key_)) return false;
  const QVariant stored = app().defaults.value(multiplyKey());
  return stored.isValid() ? stored.toBool() : key_ == "marker" || key_ == "watercolor";
}

void QuilloraBrushSizeBoxViewController::setMultiply(bool multiply) {
  drawingScreen()->showHelp("help.inkblending");
  app().defaults.set(multiplyKey(), multiply);
  loadCurrentPreset();
}

// Ink blending can be switched in the brush settings, too; the tool in hand remembers it.
void QuilloraBrushSizeBoxViewController::compositingModeDidChange(bool multiply) {
  const QString preset = PresetName::fromFile(drawingScreen()->previousPreset()).file();
  if (!takesInkBlending(key_) || !group_.entries.contains(preset)) return;
  if (multiply != isMultiplyEnable()) app().defaults.set(multiplyKey(), multiply);
  if (multiplyButton_) multiplyButton_->setSelected(multiply);
}

void QuilloraBrushSizeBoxViewController::loadView() {
  auto root = make<View>(QRectF(0, 0, kWidth, layout_.height));
  dressPanel(*root, TopRightCorner | BottomRightCorner);
  int presetNumber = 1;
  for (int index = 0; index < group_.entries.size(); ++index) addEntry(*root, index, presetNumber);
  setView(root);
}

void QuilloraBrushSizeBoxViewController::addEntry(View& root, int index, int& presetNumber) {
  const QString& entry = group_.entries[index];
  const double y = layout_.tops[index];
  auto button = [&](QRectF frame, const char* name, auto action) {
    auto made = make<DrawingPimmButton>(frame);
    made->on(Control::UpInside, this, name, action);
    root.addSubview(made);
    return made;
  };

  switch (tipKind(entry)) {
    case TipKind::Empty:
      return;
    case TipKind::Separator:
      root.addSubview(makeHairline(QRectF(10, y + 7, kWidth - 20, 1)));
      return;
    case TipKind::Settings:
      settingsButton_ = button({7, y, 40, 40}, "settings", [this] { settings(); });
      settingsButton_->setImage(imageNamed("tip.settings.off"));
      settingsButton_->setSelected(FullScreenPastelPopupViewController::currentViewController());
      return;
    case TipKind::Help:
      button({0, y - 7, kWidth, 54}, "help", [this] {
        drawingScreen()->showHelp("help." + key_);
      })->setImage(imageNamed("fm.bt.help.OFF"));
      return;
    case TipKind::Multiply:
      multiplyButton_ = button({0, y, kWidth, 40}, "multiply", [this] { setMultiply(!isMultiplyEnable()); });
      multiplyButton_->setImage(imageNamed("ql20.blending.normal.32"));
      multiplyButton_->setImage(imageNamed("ql20.blending.darken.32").tinted(colorNamed("accent")), Control::Selected);
      multiplyButton_->setSelected(isMultiplyEnable());
      return;
    case TipKind::Preset:
    case TipKind::Ruler:
      if (key_ != "cutter") addChoice(root, index, presetNumber++);  // a cutter has one blade only
  }
}

void QuilloraBrushSizeBoxViewController::addChoice(View& root, int index, int presetNumber) {
  const QString& entry = group_.entries[index];
  const double y = layout_.tops[index];
  if (kNewPresets.contains(entry) && !app().defaults.value(kUsedTools).toStringList().contains(entry)) {
    auto badge = make<View>(QRectF(7, y + 2, 40, 36));
    badge->setBackgroundColor(kNewBadge);
    badge->setCornerRadius(8);
    badge->setTag(~index);
    badge->setUserInteractionEnabled(false);
    root.addSubview(badge);
  }
  const bool ruler = key_ == "ruler";
  auto button = make<DrawingPimmButton>(QRectF(0, y, kWidth, 40));
  button->setTag(index);
  button->on(Control::UpInside, this, "choose", [this, ruler](Control& sender) {
    auto& pressed = static_cast<DrawingPimmButton&>(sender);
    ruler ? selectRuler(pressed) : selectButton(pressed);
  });
  const auto [off, on] = brushTipImagePairForToolName(entry, presetNumber);
  button->setImage(off);
  for (int state : {Control::Highlighted, Control::Selected, Control::Disabled}) button->setImage(on, state);
  root.addSubview(button);
  if (ruler || index != lastSelectedTool) return;
  button->setSelected(true);
  currentButton_ = button;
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
