#include "kit/controls/alert.h"

#include <algorithm>

#include "kit/animate.h"
#include "kit/controls/above_keyboard.h"
#include "kit/controls/scroll.h"
#include "kit/controls/widgets.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "kit/window/window.h"
#include "services/app.h"

namespace {

constexpr double kMargin = 28, kTop = 22, kTitleHeight = 24, kBetween = 8, kBottom = 22;
constexpr double kRowHeight = 50, kHairline = 1, kFieldHeight = 36, kBarHeight = 4, kSpinner = 34;
constexpr double kFadeSeconds = 0.2, kAround = 16;

struct OnScreen {
  QList<Ref<QuilloraAlertView>> alerts;
};

Ref<Label> textLabel(const QString& text, double size, int weight) {
  auto label = make<Label>();
  label->setText(text);
  label->setLook(
      {.font = systemFont(size, weight), .color = app().bundle.color("ink"), .alignment = Qt::AlignCenter, .lines = 0});
  return label;
}

Ref<View> line(QRectF frame) {
  auto view = make<View>(frame);
  view->setBackgroundColor(app().bundle.color("line"));
  return view;
}

double cardWidth() { return std::min(320., app().device.screen.width() - 2 * kAround); }

double highestCard(double screen) {
  const QMarginsF safe = app().device.safeArea;
  return screen - 2 * (kAround + std::max(safe.top(), safe.bottom()));
}

// The buttons of a long message stay on the screen: it scrolls in what is left of its place.
void shorten(View& card, const Ref<Label>& message, double by) {
  const QRectF place = message->frame();
  for (const Ref<View>& below : card.subviews())
    if (below->frame().top() >= place.bottom()) below->setFrame(below->frame().translated(0, -by));
  auto scroll = make<ScrollView>(place.adjusted(0, 0, kMargin / 2, -by));  // its bar stands beside the text
  scroll->setContentSize(place.size());
  card.addSubview(scroll);
  scroll->addSubview(message);
  message->setFrame({{}, place.size()});
}

}  // namespace

QuilloraAlertView::QuilloraAlertView(QString title, QString message)
    : title_(std::move(title)), message_(std::move(message)) {}

QuilloraAlertView& QuilloraAlertView::button(const QString& title, Kind kind, std::function<void()> action) {
  choices_.append({title, kind, std::move(action)});
  if (shown_) build();
  return *this;
}

QuilloraAlertView& QuilloraAlertView::field(const QString& placeholder, bool secure, const QString& text) {
  auto field = make<TextField>();
  field->setPlaceholder(placeholder);
  field->setSecure(secure);
  field->setText(text);
  field->delegate = this;
  fields_.append(field);
  return *this;
}

QString QuilloraAlertView::fieldText(int index) const {
  return index >= 0 && index < fields_.size() ? fields_[index]->text() : QString();
}

void QuilloraAlertView::setProgress(double progress) {
  if (!bar_) {
    bar_ = make<ProgressBar>();
    if (shown_) build();
  }
  bar_->setProgress(progress, shown_);
}

void QuilloraAlertView::show() {
  Window* window = keyWindow();
  if (shown_ || !window) return;
  const Ref<QuilloraAlertView> alive = Weak<QuilloraAlertView>(this).lock();
  if (!alive) qFatal("An alert is made by make<QuilloraAlertView>()");
  app().shared<OnScreen>().alerts.append(alive);
  shown_ = true;
  overlay_ = make<View>(window->root().bounds());
  overlay_->setAutoresizingMask(kFills);
  overlay_->setBackgroundColor(app().bundle.color("tracing"));
  overlay_->setAlpha(0);
  build();
  window->root().addSubview(overlay_);
  // Until it can be read, a tap that was meant for something else must not answer it.
  card_->setUserInteractionEnabled(false);
  presentOverlay(*overlay_, {.cancel = [this] { answerByKey(cancelButtonIndex()); },
                             .confirm = [this] { answerByKey(choiceThatGoesOn()); }});
  Weak<QuilloraAlertView> self(this);
  animate(
      {.seconds = kFadeSeconds, .touches = true}, [&] { overlay_->setAlpha(1); },
      [self] {
        if (!self || !self->shown_) return;
        self->card_->setUserInteractionEnabled(true);
        if (self->fields_.isEmpty() || !self->fields_.first()->becomeFirstResponder()) return;
        self->fields_.first()->selectAll();  // typing replaces what is proposed
      });
}

void QuilloraAlertView::dismiss(int index) {
  if (!std::exchange(shown_, false)) return;
  withdrawOverlay(*overlay_);
  card_->setUserInteractionEnabled(false);
  for (auto& field : fields_) field->resignFirstResponder();
  animate(
      {.seconds = kFadeSeconds, .touches = true},
      [&] {
        if (index < 0) return overlay_->setAlpha(0);
        overlay_->setBackgroundColor({});  // it still takes the second half of a double click
        card_->setAlpha(0);
      },
      [this, index, alive = Weak<QuilloraAlertView>(this).lock()] {
        overlay_->removeFromSuperview();
        app().shared<OnScreen>().alerts.removeOne(alive);
        if (index >= 0 && index < choices_.size() && choices_[index].action) choices_[index].action();
        if (completion) std::exchange(completion, {})(*this, index);
      });
}

int QuilloraAlertView::choiceThatGoesOn() const {
  for (int i = int(choices_.size()) - 1; i >= 0; --i)
    if (choices_[i].kind != CancelButton) return i;
  return -1;  // who waits for something hasn't given it up by pressing Return once more
}

int QuilloraAlertView::cancelButtonIndex() const {
  for (int i = 0; i < choices_.size(); ++i)
    if (choices_[i].kind == CancelButton) return i;
  return choices_.size() == 1 ? 0 : -1;
}

void QuilloraAlertView::answerByKey(int choice) {
  if (choice >= 0 && card_->userInteractionEnabled()) dismiss(choice);
}

void QuilloraAlertView::build() {
  const bool interactive = card_ && card_->userInteractionEnabled();
  if (card_) card_->removeFromSuperview();
  card_ = make<View>();
  card_->setAutoresizingMask(kStaysCentered);
  card_->setUserInteractionEnabled(interactive);
  card_->setBackgroundColor(app().bundle.color("panel"));
  card_->setCornerRadius(10);
  card_->setBorderColor(app().bundle.color("line"));
  card_->setBorderWidth(0.5);
  card_->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});

  const double inner = cardWidth() - 2 * kMargin;
  double y = kTop;
  if (choices_.isEmpty() && !bar_) {  // there is nothing to do but wait
    auto spinner = make<Spinner>(kSpinner);
    spinner->setCenter({cardWidth() / 2, y + kSpinner / 2});
    spinner->start();
    card_->addSubview(spinner);
    y += kSpinner + 1.5 * kBetween;
  }
  Ref<Label> last;
  for (auto [text, size, weight, least] :
       {std::tuple{title_, 17., 600, kTitleHeight}, std::tuple{message_, 15., 400, 0.}}) {
    if (text.isEmpty()) continue;
    auto label = textLabel(text, size, weight);
    const double height = std::max(least, label->sizeThatFits({inner, 1e4}).height());
    label->setFrame({kMargin, y, inner, height});
    card_->addSubview(label);
    last = label;
    y += height + kBetween;
  }
  for (auto& field : fields_) {
    field->setFrame({kMargin, y + kBetween, inner, kFieldHeight});
    card_->addSubview(field);
    y += kFieldHeight + kBetween;
  }
  if (bar_) {
    bar_->setFrame({kMargin, y + kBetween, inner, kBarHeight});
    card_->addSubview(bar_);
    y += kBarHeight + 2 * kBetween;
  }
  y += kBottom - kBetween;
  y = buildButtons(y);
  const QRectF screen = overlay_->bounds();
  if (const double over = y - highestCard(screen.height()); last && over > 0) {
    shorten(*card_, last, over);
    y -= over;
  }
  card_->setFrame(
      {std::round(screen.center().x() - cardWidth() / 2), std::round(screen.center().y() - y / 2), cardWidth(), y});
  overlay_->addSubview(card_);
  if (!fields_.isEmpty()) stayAboveKeyboard(*card_);
}

// Two short answers lie side by side, others one below the other.
double QuilloraAlertView::buildButtons(double y) {
  const TextLook look{.font = systemFont(17, 600)};
  const bool sideBySide = choices_.size() == 2 && std::all_of(choices_.begin(), choices_.end(), [&](auto& choice) {
                            return measure(choice.title, look).width() < cardWidth() / 2 - 16;
                          });
  const int goesOn = choiceThatGoesOn();
  for (int i = 0; i < choices_.size(); ++i) {
    const double left = sideBySide && i == 1 ? cardWidth() / 2 : 0,
                 right = sideBySide && i == 0 ? cardWidth() / 2 : cardWidth();
    if (left == 0) card_->addSubview(line({0, y, cardWidth(), kHairline}));
    if (left > 0) card_->addSubview(line({left, y, kHairline, kRowHeight}));
    auto button = make<Button>(QRectF(left, y + kHairline, right - left, kRowHeight - kHairline));
    button->titleLabel().setFont(systemFont(17, i == goesOn ? 600 : 400));
    button->setTitleColor(app().bundle.color(i == goesOn ? "accent.text" : "ink"));
    button->setTitle(choices_[i].title);
    button->on(Control::UpInside, this, "choose", [this, i] { dismiss(i); });
    card_->addSubview(button);
    if (!sideBySide || i == 1) y += kRowHeight;
  }
  return y;
}
