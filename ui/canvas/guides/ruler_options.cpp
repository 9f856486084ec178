#include "ui/canvas/guides/ruler_options.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/guides/ruler_panels.h"
#include "ui/canvas/guides/symmetry_ruler.h"
#include "ui/common/look.h"
#include "ui/help/popups/help_popup.h"

using OptionsBar = QuilloraRulerOptionsViewController;

namespace {

using Type = QuilloraRulerViewController::Type;

const QString kHelp = "RulerOptionHelp";
constexpr double kIconWidth = 41, kTextMargin = 16;

struct ModeLook {
  QString picture, label;
};

ModeLook lookOf(Type type, DrawOption mode) {
  const bool open = type == Type::Straight || type == Type::Bezier;
  const QString kind = type == Type::Straight ? "line" : type == Type::Bezier ? "spline" : "circle";
  const QString picture = "bt.rulerOptions." + kind + ".";
  if (mode == DrawOption::OnLine) return {picture + "inline", tr("On line")};
  if (mode == DrawOption::Inside) return {picture + (open ? "under" : "inside"), open ? tr("Under") : tr("Inside")};
  return {picture + (open ? "over" : "outside"), open ? tr("Over") : tr("Outside")};
}

}  // namespace

OptionsBar::QuilloraRulerOptionsViewController(QuilloraView& canvas) : canvas_(canvas) {
  optionButton_->setName("guide.options");
  optionButton_->contentAlignment = Qt::AlignLeft;
  optionButton_->contentInsets = {8.5, 0, 0, 0};
  optionButton_->on(Control::UpInside, this, "option", &OptionsBar::tapped);
  optionButton_->addSubview(label_);
  app().bundle.languageChanged.connect(this, "label", [this] { layOut(false); });
}

void OptionsBar::loadView() {
  setView(make<View>());
  dressPanel(view(), TopLeftCorner | TopRightCorner);
  view().setAutoresizingMask(FlexibleTop);
  view().addSubview(optionButton_);
}

// --- The mode -------------------------------------------------------------------------------------------------------

void OptionsBar::setRulerViewController(Ref<QuilloraRulerViewController> controller) {
  hideRulerOptionsAnimated(true);
  rulerViewController_ = std::move(controller);
  const QuilloraRuler* ruler = rulerViewController_ ? rulerViewController_->ruler() : nullptr;
  modes_ = ruler ? ruler->allowedOptions() : QList<DrawOption>();
  modeIndex_ = 0;
  setupOptions();
}

void OptionsBar::setupOptions() {
  ModeLook look{type() == Type::Symmetry ? "bt.ruler.symmetry" : "bt.ruler.grid", {}};
  if (!modes_.isEmpty()) {
    rulerViewController_->setDrawOption(modes_[modeIndex_]);
    look = lookOf(type(), modes_[modeIndex_]);
  }
  optionButton_->setImage(imageNamed(look.picture));
  label_->setText(look.label);
  layOut(false);
}

void OptionsBar::selectOption() {
  if (modes_.isEmpty()) return;
  modeIndex_ = (modeIndex_ + 1) % int(modes_.size());
  setupOptions();
  setTextVisible(true, true);
}

void OptionsBar::tapped() {
  QuilloraHelpPopup::dismissHelpForKey(kHelp, true);
  if (rulerOptionsVisible()) return hideRulerOptionsAnimated(true);
  if (type() == Type::Symmetry) return showSymmetryOptionsAnimated(true);
  if (type() == Type::Grid)
    showGridOptionsAnimated(true);
  else
    selectOption();
}

// --- Coming and going -----------------------------------------------------------------------------------------------

void OptionsBar::layOut(bool animated) {
  const View* host = view().superview();
  if (!host) return;
  const double text = measure(label_->text(), label_->look()).width();
  const bool labelled = textVisible_ && text > 0;
  const double width = kIconWidth + (labelled ? text + kTextMargin : 0);
  label_->setFrame({kIconWidth, 0, text + 1, kHeight});
  optionButton_->setFrame({0, 0, width, kHeight});
  auto apply = [&] {
    view().setFrame({host->width() / 2 - kLeftOfCentre, host->height() - (shown_ ? kHeight : 0), width, kHeight});
    view().setAlpha(shown_ ? 1 : 0);
    label_->setAlpha(labelled ? 1 : 0);
  };
  if (animated)
    animate({.seconds = 0.2, .touches = true}, apply);
  else
    apply();
}

void OptionsBar::showInView(View& host) {
  host.addSubview(viewRef());
  shown_ = true;
  layOut(false);
  explainModes();
}

void OptionsBar::explainModes() {
  if (modes_.isEmpty() || std::exchange(explained_, true)) return;
  QuilloraHelpPopup::showHelpForKey(kHelp, 3, [&](qint64) {
    QuilloraHelpPopup::showArrowBoxHelpForKey(kHelp, view(), app().device.isPhone() ? Arrow::Bottom : Arrow::Left, {},
                                              tr("Drawing mode"));
  });
}

void OptionsBar::showAnimated(bool animated) {
  shown_ = true;
  textVisible_ = false;
  layOut(animated);
  explainModes();
}

void OptionsBar::hideAnimated(bool animated) {
  shown_ = textVisible_ = false;
  layOut(animated);
  hideRulerOptionsAnimated(animated);
  QuilloraHelpPopup::dismissHelpForKey(kHelp, animated);
}

void OptionsBar::setTextVisible(bool visible, bool animated) {
  if (visible != std::exchange(textVisible_, visible)) layOut(animated);
}

// --- Panels ---------------------------------------------------------------------------------------------------------

void OptionsBar::open(const Ref<View>& panel, bool animated) {
  View* host = view().superview();
  if (panel_ || !host) return;
  panel_ = panel;
  const QPointF corner(std::round((host->width() - panel->width()) / 2),
                       host->height() - kHeight - kGap - panel->height());
  panel->setFrame({corner, panel->bounds().size()});
  showPanel(panel, *host, animated, [this] { hideRulerOptionsAnimated(true); });
}

void OptionsBar::showSymmetryOptionsAnimated(bool animated) {
  if (type() == Type::Symmetry)
    open(makeSymmetryPanel(static_cast<QuilloraSymmetryRuler&>(*rulerViewController_->ruler())), animated);
}

void OptionsBar::showGridOptionsAnimated(bool animated) { open(makeGridSizePanel(canvas_), animated); }

void OptionsBar::hideRulerOptionsAnimated(bool animated) { removePanel(std::exchange(panel_, nullptr), animated); }
