#include "ui/help/decks/help_movie_view.h"

#include "kit/animate.h"
#include "kit/controls/control.h"
#include "services/app.h"

using Movie = QuilloraHelpMovieView;

namespace {
bool isPhone() { return app().device.isPhone(); }

void fade(View& view, double alpha, int fromFrame, int toFrame) {
  const double rate = Movie::framesPerSecond();
  animate({.seconds = (toFrame - fromFrame) / rate, .delay = fromFrame / rate}, [&] { view.setAlpha(alpha); });
}
}  // namespace

QList<Movie::Caption> Movie::texts() {
  if (isPhone())
    return {{"Pinch out to zoom", 20, 30, 64, 70},
            {"Hold two fingers and move", 191, 200, 251, 256},
            {"Two fingers tap to undo", 327, 333, 394, 401},
            {"Pinch in to dezoom", 509, 519, 567, 577},
            {"Pinch in to save and browse", 650, 660, 692, 701}};
  return {{"Pinch out to zoom", 39, 47, 76, 84},
          {"Two fingers swipe left to undo", 197, 205, 231, 238},
          {"Pinch in to dezoom", 377, 385, 411, 419},
          {"Pinch in to save and browse", 492, 500, 527, 535}};
}

QList<Movie::Caption> Movie::buttons() {
  return {isPhone() ? Caption{"More help here", 799, 806} : Caption{"More help here", 689, 697}};
}

int Movie::framesPerSecond() { return isPhone() ? 30 : 25; }

Movie::QuilloraHelpMovieView()
    : View({{}, isPhone() ? QSizeF(320, 568) : QSizeF(800, 600)}), player(make<MovieView>(bounds())) {
  setClipsToBounds(true);
  player->setHidden(true);
  addSubview(player);
  player->readyForDisplay.connect(this, "play", [this] {
    player->setHidden(false);
    player->play();
    readyForDisplay();
  });
  player->didFail.connect(this, "play", [this] { readyForDisplay(); });
  player->didPlayToEnd.connect(this, "end", [this] { hasEnded_ = true; });
}

void Movie::playVideo() {
  player->load(app().bundle.root() + (isPhone() ? "/help/gestures.phone.mp4" : "/help/gestures.mp4"));
}

void Movie::readyForDisplay() {
  for (const Ref<View>& band : std::exchange(bands_, {})) band->removeFromSuperview();
  for (const Caption& caption : texts()) addBand(caption, false);
  for (const Caption& caption : buttons()) addBand(caption, true);
  if (!std::exchange(ready_, true)) didBecomeReady();
}

void Movie::replay() {
  if (!canReplay()) return;
  hasEnded_ = false;
  player->play();
  readyForDisplay();
}

void Movie::addBand(const Caption& caption, bool isButton) {
  const auto band = make<Button>();
  const TextLook look{.font = font("SFUIText-Light", isPhone() ? 20 : 36), .color = Qt::black, .minimumScale = 0.5};
  band->setTitle(tr(caption.text));
  band->titleLabel().setLook(look);
  band->setFrame({0, 0, std::min(width(), measure(tr(caption.text), look).width() + 40), isPhone() ? 56.0 : 65.0});
  band->setCenter(bounds().center() + QPointF(0, isButton ? 0 : isPhone() ? 140 : 130));
  band->setBackgroundColor(QColor::fromRgbF(1, 1, 1, 0.7f));
  band->setCornerRadius(10);
  band->setUserInteractionEnabled(isButton);
  band->setAlpha(0);
  addSubview(band);
  bands_ << band;
  fade(*band, 1, caption.fadeInStart, caption.fadeInEnd);
  if (!isButton) return fade(*band, 0, caption.fadeOutStart, caption.fadeOutEnd);
  band->setBorderColor(Qt::black);
  band->setBorderWidth(1);
  band->on(Control::UpInside, this, "help", [this] {
    if (action) action();
  });
}
