#include "ui/preferences/stylus/stylus_screen.h"

#include <QScopedValueRollback>

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/common/look.h"
#include "ui/preferences/page_width.h"
#include "ui/preferences/stylus/action_list.h"
#include "ui/preferences/stylus/discovery_popover.h"
#include "ui/preferences/stylus/palm_rejection.h"

using StylusScreen = QuilloraStylusViewController;
using Pressure = StylusForm::Pressure;
using Action = StylusForm::Action;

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

template <class List>
void addPalmRejectionRow(StylusForm& form, const QString& caption, QString (*title)()) {
  form.addChoice(caption, title, [form = Weak<StylusForm>(&form)](View& button) {
    auto list = make<List>();
    list->closed = [form] {
      if (form) form->refresh();
    };
    presentInPopover(list, button);
  });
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
  title_ = makeTitle(tr("Stylus"), {});
  title_->setFont(systemFont(20, 600));
  backButton_ = makeIconButton("ql20.close", {kMargin - 12, kHeadTop, 44, kHead});
  backButton_->setName("Close");
  backButton_->on(Control::UpInside, this, "back", [this] { back_(); });
  disconnectButton_ =
      makeTextButton(tr("Disconnect"), {infoPageWidth() - kMargin - 120, kHeadTop, 120, kHead}, Qt::AlignRight);
  disconnectButton_->on(Control::UpInside, this, "disconnect", &StylusScreen::disconnect);
  for (const auto& part : QList<Ref<View>>{title_, backButton_, disconnectButton_,
                                           makePicture({kMargin, kHeadTop + kHead, infoPageWidth() - 2 * kMargin, 88})})
    scrollView_->addSubview(part);
  setView(scrollView_);
  setBackAction(back_);
}

void StylusScreen::setBackAction(std::function<void()> back) {
  back_ = std::move(back);
  if (!isViewLoaded()) return;
  backButton_->setHidden(!back_);
  title_->setFrame({back_ ? backButton_->frame().right() + 4 : kMargin, kHeadTop, 124, kHead});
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
  form.addPressureSwitch();
  for (auto which : {Pressure::Minimum, Pressure::Maximum, Pressure::Gamma}) form.addSlider(which);
  for (auto which : {Action::Finger, Action::Eraser, Action::Button1, Action::Button2}) form.addAction(which);
  addModelRow(form);
  form.addLink(tr("Support >"), "stylus/pen_page");
  form.wasTuned.connect(this, "pen", [] {  // whoever tunes the pen has one
    if (stylus().stylusType != StylusType::Pen) stylus().setCurrentStylus(StylusType::Pen);
  });
}

void StylusScreen::addKitRows(StylusForm& form, State state) {
  const bool wacom = state == State::Wacom || state == State::WacomWithoutPressure;
  if (state == State::Wacom || state == State::Adonit) {
    form.addPressureSwitch();
    for (auto which : {Pressure::Minimum, Pressure::Maximum}) form.addSlider(which);
    if (wacom) form.addSlider(Pressure::Gamma);
  }
  for (auto which : {Action::Finger, Action::Button1, Action::Button2}) form.addAction(which);
  if (wacom)
    addPalmRejectionRow<HandPositionTableViewController>(form, tr("Hand position"), handPositionTitle);
  else
    addPalmRejectionRow<QuilloraWritingStyleViewController>(form, tr("Writing style"), writingStyleTitle);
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

void StylusScreen::addModelRow(StylusForm& form) {
  auto didSelect = [this](const QString& name) {
    model_ = name;
    StylusPairing::takeWhatWasDiscovered();
    form_->refresh();
  };
  form.addChoice(
      tr("Wireless stylus"), [this] { return model_.isEmpty() ? tr("Select One") : model_; },
      [didSelect](View& button) { presentInPopover(make<DiscoveryPopoverViewController>(didSelect), button); });
}
