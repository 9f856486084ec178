#include "ui/help/decks/help_view.h"

#include "kit/animate.h"
#include "services/app.h"
#include "services/settings.h"
#include "ui/common/look.h"
#include "ui/help/decks/help_card.h"
#include "ui/help/decks/help_movie_view.h"
#include "ui/help/decks/help_tables.h"
#include "ui/help/maker_pages.h"
#include "ui/help/popups/help_gate.h"
#include "ui/help/popups/help_popup.h"

namespace {
const QString kDisabled = "ContextualHelpDisabled", kMovie = "help.movie";
constexpr double kMoviePatience = 2, kReplayPoll = 0.5;  // seconds

struct Decks {
  Weak<QuilloraHelpView> onScreen;
  bool movieWasOpened = false;
};
Decks& decks() { return app().shared<Decks>(); }

QuilloraHelpMovieView* movieOf(const CardDeck& deck) {
  return dynamic_cast<QuilloraHelpMovieView*>(deck.currentView());
}
}  // namespace

void showHelpDeck(const QString& type) { QuilloraHelpView::showHelpOnView(keyWindow()->root(), type, 0, {}, true); }
void offerHelpDeck(const QString& type) { QuilloraHelpView::showHelpOnView(keyWindow()->root(), type); }

std::function<void()> helpActionForHint(const QString& hintKey, const QString& type) {
  if (help_tables::filteredKeyForType(type).isEmpty()) return {};
  return [=] {
    QuilloraHelpPopup::dismissHelpForKey(hintKey, true);
    showHelpDeck(type);
  };
}

// --- When a deck may open --------------------------------------------------------------------------------------------

bool QuilloraHelpView::isEnabled() { return !app().defaults.boolForKey(kDisabled); }

QuilloraHelpView* QuilloraHelpView::currentHelpView() {
  QuilloraHelpView* deck = decks().onScreen.get();
  return deck && deck->superview() ? deck : nullptr;
}

int QuilloraHelpView::maxForType(const QString& type) { return type == kMovie && app().device.isPhone() ? 1 : 3; }

int QuilloraHelpView::displayedPagesForType(const QString& type) {
  return int(app().defaults.integerForKey(type + ".pages"));
}

bool QuilloraHelpView::canDisplayType(const QString& type) {
  if (isDisplayed() || !isEnabled() || app().shared<HelpGate>().usedUp) return false;
  if (type == kMovie && decks().movieWasOpened) return false;
  return app().defaults.integerForKey(type) < maxForType(type);
}

// --- Opening ---------------------------------------------------------------------------------------------------------

bool QuilloraHelpView::showHelpOnView(View& host, const QString& type, int firstPage, Completion completion,
                                      bool contextual) {
  return showOnBoarding(prepareOnBoardingForView(host, type, firstPage, contextual), std::move(completion));
}

Ref<QuilloraHelpView> QuilloraHelpView::prepareOnBoardingForView(View& host, const QString& type, int firstPage,
                                                                 bool contextual) {
  if (contextual ? isDisplayed() : !canDisplayType(type)) return {};
  Defaults& defaults = app().defaults;
  if (!contextual) {
    if (type == kMovie) decks().movieWasOpened = true;
    defaults.set(type, defaults.integerForKey(type) + 1);
  }
  if (type.startsWith("help")) firstPage = int(defaults.integerForKey(type + ".firstPage"));

  const auto deck = make<QuilloraHelpView>(type);
  const QList<Ref<View>> cards = type == kMovie ? deck->makeMovie() : deck->makeCards();
  if (cards.isEmpty()) return {};
  deck->layOut(host, cards, firstPage);
  if (type == kMovie) deck->addMovieButtons();
  if (!contextual) {
    const auto button =
        deck->addButton(tr("Do not display any other help"), 17, &QuilloraHelpView::disableContextualHelp);
    deck->placeButton(*button, type == kMovie ? Qt::AlignTop : Qt::AlignHCenter);  // a movie has "Skip" at its foot
  }
  decks().onScreen = deck;
  return deck;
}

bool QuilloraHelpView::showOnBoarding(const Ref<QuilloraHelpView>& deck, Completion completion) {
  if (!deck) {
    if (completion) completion(false);
    return false;
  }
  decks().onScreen = deck;
  deck->completionHandler = std::move(completion);
  deck->fadeIn();
  QuilloraHelpMovieView* movie = movieOf(*deck);
  if (!movie) return deck->slideIn(), true;
  const auto slideIn = [self = deck.get()] { self->slideIn(); };
  movie->didBecomeReady.connect(deck.get(), "slide", slideIn);
  loop().after(kMoviePatience, deck.get(), "slide", slideIn);
  movie->playVideo();
  deck->displayReplayButton();
  return true;
}

QList<Ref<View>> QuilloraHelpView::makeCards() {
  const QStringList keys = help_tables::filteredKeyForType(key());
  QList<Ref<View>> cards;
  for (const QString& cardKey : keys) {
    const auto card = make<QuilloraHelpElementView>(cardKey);
    card->closeButton->on(Control::UpInside, this, "hide", [this] { hide(); });
    card->button->on(Control::UpInside, this, "moreHelp", &QuilloraHelpView::moreHelp);
    card->pageControl->setNumberOfPages(int(keys.size()));
    card->pageControl->setCurrentPage(int(cards.size()));
    card->pageControl->setHidden(keys.size() < 2);
    connectDots(*card->pageControl);
    cards << card;
  }
  return cards;
}

Ref<Button> QuilloraHelpView::addButton(const QString& title, double fontSize, void (QuilloraHelpView::*action)()) {
  const auto button = makeTextButton(title, {}, Qt::AlignCenter);
  button->setTitleColor(Qt::white);
  button->titleLabel().setFont(font("SFUIText-Regular", fontSize));
  button->on(Control::UpInside, this, "act", action);
  if (fillsPhone()) {
    button->setBackgroundColor(QColor(0, 0, 0, 160));
    button->setCornerRadius(20);
    button->contentInsets = {16, 0, 16, 0};
  }
  controls()->addSubview(button);
  return button;
}

// A phone's movie shows a whole screen, on which our buttons lie.
bool QuilloraHelpView::fillsPhone() const { return key() == kMovie && app().device.isPhone(); }

// At the foot of the screen, or centred at its top.
void QuilloraHelpView::placeButton(Button& button, Qt::Alignment side) {
  constexpr double kHeight = 40, kMargin = 30, kLift = 14, kMoviesButtons = 58;
  double top = kLift, foot = kLift;
  if (fillsPhone()) {  // the buttons that the movie is about stay free, and our own that are seen above it
    const double beside = (height() - movieOf(*this)->height()) / 2;
    top = beside + kMoviesButtons;
    if (beside < kHeight + kLift) foot = beside + kMoviesButtons;
  }
  const double wide = std::ceil(button.sizeThatFits(bounds().size()).width());
  const double x = side == Qt::AlignLeft    ? kMargin
                   : side == Qt::AlignRight ? width() - kMargin - wide
                                            : (width() - wide) / 2;
  button.setFrame({x, side == Qt::AlignTop ? top : height() - kHeight - foot, wide, kHeight});
  const int across = side == Qt::AlignLeft ? 0 : side == Qt::AlignRight ? FlexibleLeft : FlexibleLeft | FlexibleRight;
  button.setAutoresizingMask(across | (side == Qt::AlignTop ? 0 : FlexibleTop));
}

// --- While it is open ------------------------------------------------------------------------------------------------

void QuilloraHelpView::currentViewDidChange() {
  app().defaults.set(key() + ".firstPage", currentPage());
  app().defaults.set(key() + ".pages", std::max(currentPage(), displayedPagesForType(key())));
}

void QuilloraHelpView::dismiss() {
  if (decks().onScreen == this) decks().onScreen = nullptr;
  loop().cancel(this);
  finish();
}

void QuilloraHelpView::hideThen(std::function<void()> next) {
  completionHandler = [before = completionHandler, next](bool wasShown) {
    if (before) before(wasShown);
    next();
  };
  hide();
}

void QuilloraHelpView::moreHelp() {
  hideThen([] { openPage(onlineHelpPage()); });
}

void QuilloraHelpView::disableContextualHelp() {
  app().notices.post({kHelpViewWasDisabled});
  app().defaults.set(kDisabled, true);
  hide();
}

void QuilloraHelpView::openAppStore() { openPage(storePageOfApp(settings().text("store/companion_id"))); }

// --- The movie -------------------------------------------------------------------------------------------------------

QList<Ref<View>> QuilloraHelpView::makeMovie() {
  const auto movie = make<QuilloraHelpMovieView>();
  movie->action = [this] { hideThen([] { showHelpDeck("help"); }); };
  if (!fillsPhone()) return {movie};
  const auto around = make<View>();  // or the real buttons would stick out behind those of the movie
  around->setTag(kBackdropTag);
  around->setBackgroundColor(Qt::black);
  return {movie, around};
}

void QuilloraHelpView::addMovieButtons() {
  const bool phone = fillsPhone();
  skipButton_ = addButton(tr("Skip"), phone ? 16 : 17, &QuilloraHelpView::hide);
  skipButton_->setTag(code("hide"));
  replayButton_ = addButton(tr("Replay"), 20, &QuilloraHelpView::replay);
  replayButton_->setTag(code("play"));
  replayButton_->setAlpha(0);
  placeButton(*skipButton_, phone ? Qt::AlignRight : Qt::AlignHCenter);
  placeButton(*replayButton_, phone ? Qt::AlignLeft : Qt::AlignRight);
}

void QuilloraHelpView::displayReplayButton() {
  if (!movieOf(*this)->canReplay()) return loop().after(kReplayPoll, this, "replay", [this] { displayReplayButton(); });
  skipButton_->setTitle(tr("Close"));
  placeButton(*skipButton_, app().device.isPhone() ? Qt::AlignRight : Qt::AlignHCenter);
  animate({}, [this] { replayButton_->setAlpha(1); });
}

void QuilloraHelpView::replay() {
  QuilloraHelpMovieView* movie = movieOf(*this);
  if (!movie) return;
  movie->replay();
  animate({}, [this] { replayButton_->setAlpha(0); });
  loop().after(kReplayPoll, this, "replay", [this] { displayReplayButton(); });
}
