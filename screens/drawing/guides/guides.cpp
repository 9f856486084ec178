#include "screens/drawing/guides/guides.h"

#include "services/app.h"
#include "ui/canvas/quillora_view.h"
#include "ui/help/decks/help_view.h"

namespace {

using Type = QuilloraRulerViewController::Type;

// By their names in the tips table.
const QHash<QString, Type> kTypes{{"line", Type::Straight}, {"symmetry", Type::Symmetry}, {"curve", Type::Circle},
                                  {"circle", Type::Oval},   {"bezier", Type::Bezier},     {"shape", Type::Shape},
                                  {"grid", Type::None},     {"magic", Type::None}};

}  // namespace

Guides::Guides(QuilloraView& canvas, View& bars, std::function<void(const QString&)> changed)
    : canvas_(canvas),
      bars_(bars),
      changed_(std::move(changed)),
      rulers_(make<QuilloraRulerViewController>(canvas)),
      options_(make<QuilloraRulerOptionsViewController>(canvas)),
      strip_(make<GuideStrip>(bars, GuideStrip::Actions{
                                        .close = [this] { loadRuler(name_); },
                                        .help = [this] { showHelp(); },
                                        .shape = [this] { return rulers_->shape(); },
                                        .setShape = [this](RulerShape shape) { rulers_->setShape(shape); },
                                    })) {
  bars.addSubview(strip_);
  canvas.stickerExistsChanged.connect(this, "guide", [this](bool exists) {  // told while the window is being painted
    loop().after(0, this, "helper", [this, exists] { rulers_->setHelperVisible(!exists, true); });
  });
}

void Guides::loadRuler(const QString& name) {
  if (canvas_.state() != QuilloraView::Idle) return;
  if (name == name_) return removeRuler();
  removeRuler();
  if (!kTypes.contains(name)) return qWarning("There is no guide \"%s\"", qPrintable(name));
  name_ = name;
  canvas_.straightRulerEnable = name_ == "magic";
  canvas_.setDirectionLocked(name_ == "grid");
  rulers_->setType(kTypes[name_]);
  if (isRulerShown()) {
    rulers_->view().setFrame(canvas_.bounds());
    canvas_.insertSubviewAtIndex(rulers_->viewRef(), 0);
  }
  strip_->show(name_ == "shape");
  if (name_ != "magic") showOptions();
  rulers_->showHelpInView(app().device.isPhone() ? bars_ : *bars_.superview());  // there it fades under a panel, too
  changed_(name_);
}

void Guides::showOptions() {
  options_->setRulerViewController(isRulerShown() ? rulers_ : nullptr);
  if (options_->view().superview())
    options_->showAnimated(true);
  else
    options_->showInView(bars_);
}

void Guides::removeRuler() {
  if (name_.isEmpty()) return;
  name_.clear();
  rulers_->setType(QuilloraRulerViewController::Type::None);
  rulers_->view().removeFromSuperview();
  canvas_.straightRulerEnable = false;
  canvas_.setDirectionLocked(false);
  options_->hideAnimated(true);
  strip_->hide();
  changed_(name_);
}

void Guides::closePanels() {
  options_->hideRulerOptionsAnimated(true);
  strip_->closeShapePicker();
}

void Guides::showHelp() {
  closePanels();
  showHelpDeck(name_ == "grid" ? "help.ruler" : "help.ruler." + name_);
}
