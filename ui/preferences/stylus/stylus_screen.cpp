#include "ui/preferences/stylus/stylus_screen.h"

#include <QScopedValueRollback>

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/stylus/stylus_kits.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/common/look.h"
#include "ui/preferences/page_width.h"

using StylusScreen = QuilloraStylusViewController;
using Host = StylusScreenHost;
using Pressure = StylusForm::Pressure;

namespace {

constexpr double kMargin = StylusForm::kMargin, kHeadTop = 20, kHead = 54, kFormTop = 170;

QuilloraStylusState& stylus() { return QuilloraStylusState::shared(); }

Ref<View> makePicture(QRectF frame) {
  auto well = make<ImageView>(frame);
  well->setBackgroundColor(colorNamed("well"));
  well->setCornerRadius(8);
  well->setContentMode(Fill::Center);
  well->setImage(imageNamed("bt.stylus", {48, 48}));
  return well;
}

}  // namespace

StylusScreen::QuilloraStylusViewController() {
  loadPalmRejection();
  stylus().stylusWasSet.connect(this, "update", [this] {
    if (!releasing_ && isViewLoaded() && view().window()) update();
  });
}

Ref<StylusScreen> StylusScreen::currentViewController() {
  return Weak<StylusScreen>(&app().shared<StylusScreen>()).lock();
}

void StylusScreen::loadView() {
  scrollView_ = make<ScrollView>(QRectF(0, 0, infoPageWidth(), app().device.screen.height()));
  scrollView_->setBackgroundColor(colorNamed("panel"));
  double left = kMargin;
  if (app().device.isPhone()) {  // it covers the menu that leads to it
    auto back = makeIconButton("ql20.close", {kMargin - 12, kHeadTop, 44, kHead});
    back->setName("Close");
    back->on(Control::UpInside, this, "back", [this] { host().dismissSuperview(); });
    scrollView_->addSubview(back);
    left = back->frame().right() + 4;
  }
  auto title = makeTitle(tr("Stylus"), {left, kHeadTop, 124, kHead});
  title->setFont(systemFont(20, 600));
  disconnectButton_ =
      makeTextButton(tr("Disconnect"), {infoPageWidth() - kMargin - 120, kHeadTop, 120, kHead}, Qt::AlignRight);
  disconnectButton_->on(Control::UpInside, this, "disconnect", &StylusScreen::disconnect);
  for (const auto& part : QList<Ref<View>>{title, disconnectButton_,
                                           makePicture({kMargin, kHeadTop + kHead, infoPageWidth() - 2 * kMargin, 88})})
    scrollView_->addSubview(part);
  setView(scrollView_);
}

void StylusScreen::onViewWillAppear() {
  if (form_) std::exchange(form_, nullptr)->removeFromSuperview();
  scrollView_->setContentOffset({});
  update();
}

// --- States ---------------------------------------------------------------------------------------------------------

StylusScreen::State StylusScreen::stateOfStylus() const {
  switch (stylus().stylusType) {
    case StylusType::Jot:
      return JotStylusManager::sharedInstance().stylusSupportsPressureSensitivity() ? State::Adonit
                                                                                    : State::AdonitWithoutPressure;
    case StylusType::Wacom:
      return WacomManager::getManager().getSelectedDevice().value_or(WacomDevice()).givesPressure()
                 ? State::Wacom
                 : State::WacomWithoutPressure;
    case StylusType::Pen:
      return State::Pen;
    default:
      return passesPencilCheck(app().device.model) ? State::Pen : State::Connect;
  }
}

void StylusScreen::update() {
  const State state = stateOfStylus();
  if (!stylus().isStylusConnected()) {
    const QScopedValueRollback releasing(releasing_, true);
    pairing_->unpairWacom();
    using Status = JotStylusManager::Status;
    const Status adonit = JotStylusManager::sharedInstance().connectionStatus();
    const bool showedAdonit = state_ == State::Adonit || state_ == State::AdonitWithoutPressure;
    if (showedAdonit && adonit == Status::Disconnected) model_.clear();
    if (state == State::Pen && adonit != Status::Pairing) pairing_->unpairAdonit();
  }
  setState(state);
}

void StylusScreen::disconnect() {
  const QScopedValueRollback releasing(releasing_, true);
  pairing_->unpairAll();
  model_.clear();
  setState(State::Disconnected);
}

void StylusScreen::setState(State state) {
  view();
  disconnectButton_->setHidden(!stylus().isStylusConnected());
  if (form_ && state == state_) return form_->refresh();
  state_ = state;
  const Ref<View> old = std::exchange(form_, makeForm(state));
  form_->setFrame(form_->frame().translated(0, kFormTop));
  scrollView_->addSubview(form_);
  scrollView_->setContentSize({infoPageWidth(), form_->frame().bottom() + kMargin});
  if (!old) return;
  scrollView_->setContentOffset({}, true);
  form_->setAlpha(0);
  animate(
      {},
      [&] {
        form_->setAlpha(1);
        old->setAlpha(0);
      },
      [old] { old->removeFromSuperview(); });
}

// --- What each state shows ------------------------------------------------------------------------------------------

Ref<StylusForm> StylusScreen::makeForm(State state) {
  auto form = make<StylusForm>(infoPageWidth());
  if (state == State::Pen)
    addPenRows(*form);
  else if (state == State::Connect || state == State::Disconnected)
    addConnectRows(*form, state);
  else
    addKitRows(*form, state);
  return form;
}

void StylusScreen::addPenRows(StylusForm& form) {
  form.addPressureSwitch([this](bool on) { appleEnablePressure(on); });
  addSlider(form, Pressure::Minimum, &Host::stylusPressureMinimal);
  addSlider(form, Pressure::Maximum, &Host::stylusPressureMaximal);
  addSlider(form, Pressure::Gamma, &Host::stylusPressureGamma);
  addAction(form, StylusPart::Finger, &Host::stylusFinger);
  addAction(form, StylusPart::EraserEnd, &Host::pencilEraser);
  addAction(form, StylusPart::Button1, &Host::stylusButton1);
  addAction(form, StylusPart::Button2, &Host::stylusButton2);
  addModelRow(form);
  form.addLink(tr("Support >"), "stylus/pen_page");
}

void StylusScreen::addKitRows(StylusForm& form, State state) {
  const bool wacom = state == State::Wacom || state == State::WacomWithoutPressure;
  if (state == State::Wacom || state == State::Adonit) {
    form.addPressureSwitch([this](bool on) { enablePressure(on); });
    addSlider(form, Pressure::Minimum, &Host::stylusPressureMinimal);
    addSlider(form, Pressure::Maximum, &Host::stylusPressureMaximal);
    if (wacom) addSlider(form, Pressure::Gamma, &Host::stylusPressureGamma);
  }
  addAction(form, StylusPart::Finger, &Host::stylusFinger);
  addAction(form, StylusPart::Button1, &Host::stylusButton1);
  addAction(form, StylusPart::Button2, &Host::stylusButton2);
  if (wacom)
    form.addChoice(tr("Hand position"), handPositionTitle, [this](View& button) { wacomHandPosition(button); });
  else
    form.addChoice(tr("Writing style"), writingStyleTitle, [this](View& button) { adonitWritingStyle(button); });
  addModelRow(form);
  form.addLink(tr("Support >"), wacom ? "stylus/wacom_support" : "stylus/adonit_support");
}

void StylusScreen::addConnectRows(StylusForm& form, State state) {
  constexpr double kHeight = 101;
  if (state == State::Disconnected) {
    auto connect = makeTextButton(tr("Connect"), {}, Qt::AlignHCenter, true);
    connect->on(Control::UpInside, this, "connect", &StylusScreen::update);
    form.addView(connect, kHeight);
  } else if (const auto asksForTip = pairing_->pairAdonit()) {
    form.addView(asksForTip->viewRef(), kHeight);
  } else {
    form.addNote(tr("No stylus found"));
  }
  addModelRow(form);
  form.addLink("Adonit: " + tr("Learn More >"), "stylus/adonit_help");
  form.addLink("Wacom: " + tr("Learn More >"), "stylus/wacom_help");
}

void StylusScreen::addSlider(StylusForm& form, Pressure which, void (Host::*store)(const Slider&)) {
  form.addSlider(which, [this, store](const Slider& slider) { (host().*store)(slider); });
}

void StylusScreen::addAction(StylusForm& form, StylusPart part, void (Host::*choose)(View&)) {
  form.addChoice(
      captionOf(part), [part] { return actionTitleOf(part); },
      [this, choose](View& button) { (host().*choose)(button); });
}

void StylusScreen::enablePressure(bool on) { stylus().pressureEnabled = on; }

void StylusScreen::appleEnablePressure(bool on) {
  enablePressure(on);
  if (stylus().stylusType != StylusType::Pen) stylus().setCurrentStylus(StylusType::Pen);  // who tunes a pen has one
}

void StylusScreen::wacomHandPosition(View& button) {
  showPalmRejection(make<HandPositionTableViewController>(), button);
}

void StylusScreen::adonitWritingStyle(View& button) {
  showPalmRejection(make<QuilloraWritingStyleViewController>(), button);
}

void StylusScreen::showPalmRejection(const Ref<PalmRejectionList>& list, View& button) {
  list->closed = [self = Weak<StylusScreen>(this)] {
    if (self) self->form_->refresh();
  };
  presentInPopover(list, button);
}

void StylusScreen::addModelRow(StylusForm& form) {
  form.addChoice(
      tr("Wireless stylus"), [this] { return model_.isEmpty() ? tr("Select One") : model_; },
      [this](View& button) { host().stylusSelect(button); });
}

void StylusScreen::takeDiscovered(const QString& name) {
  model_ = name;
  StylusPairing::takeWhatWasDiscovered();
  form_->refresh();
}
