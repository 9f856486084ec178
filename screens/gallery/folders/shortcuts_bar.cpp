#include "screens/gallery/folders/shortcuts_bar.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kTop = 32, kHeight = 36, kTouchHeight = 44, kEnds = 8, kPadding = 15, kUnderline = 30;

// The kind whose word a folder stands under. None: it has no word, and the one before stays.
FolderKind shortcutOf(FolderKind kind) {
  if (kind == FolderKind::Tools) return FolderKind::Tutorial;
  return kind == FolderKind::Trash || kind == FolderKind::MoreApps ? FolderKind::None : kind;
}

QString titleOf(FolderKind shortcut) {
  if (shortcut == FolderKind::User) return tr("Folders");
  if (shortcut == FolderKind::Inspired) return tr("Inspired");
  if (shortcut == FolderKind::Activities) return tr("Activities");
  if (shortcut == FolderKind::Community) return tr("Community");
  return shortcut == FolderKind::ColoringBook ? tr("Coloring book") : tr("Discover");
}
}  // namespace

ShortcutsBar::ShortcutsBar(double galleryWidth) : View({galleryWidth / 2, kTop, 0, kHeight}) {
  setAutoresizingMask(FlexibleLeft | FlexibleRight);
  setBackgroundColor(colorNamed("plaque"));
  setCornerRadius(kHeight / 2);
  underline_->setBackgroundColor(Qt::white);
  underline_->setUserInteractionEnabled(false);
  addSubview(underline_);
  app().bundle.languageChanged.connect(this, "words", [this] {
    updateDisplayedShortcut(kinds_);
    folderShorcutChangeAnimation(false);
  });
}

bool ShortcutsBar::pointInside(QPointF point) const {
  constexpr double kAround = (kTouchHeight - kHeight) / 2;
  return bounds().adjusted(0, -kAround, 0, kAround).contains(point);
}

void ShortcutsBar::updateCurrentShorcut(const QList<StackSlot>& places, int shown) {
  if (places.isEmpty()) return;  // a folder is open
  places_ = places;
  shown_ = shown;
  QList<FolderKind> kinds;
  for (const StackSlot& place : places)
    if (const FolderKind kind = shortcutOf(place.folderKind); kind != FolderKind::None && !kinds.contains(kind))
      kinds << kind;
  const bool isNew = kinds != kinds_;
  if (isNew) updateDisplayedShortcut(kinds);
  const FolderKind inMiddle = shortcutOf(places.value(shown).folderKind);
  if (inMiddle != FolderKind::None) current_ = inMiddle;
  if (!kinds_.contains(current_)) current_ = FolderKind::User;
  folderShorcutChangeAnimation(!isNew);
}

void ShortcutsBar::updateDisplayedShortcut(const QList<FolderKind>& kinds) {
  const NoAnimation none;
  kinds_ = kinds;
  for (const auto& button : std::exchange(buttons_, {})) button->removeFromSuperview();
  double x = kEnds;
  for (FolderKind kind : kinds) {
    auto button = make<Button>();
    button->titleLabel().setFont(systemFont(15));
    button->setTitle(titleOf(kind));
    button->setTitleColor(colorNamed("quiet.plaque"));
    button->setTitleColor(Qt::white, Control::Selected);
    const double width = std::ceil(button->titleLabel().sizeThatFits({1000, kHeight}).width()) + 2 * kPadding;
    button->setFrame({x, (kHeight - kTouchHeight) / 2, width, kTouchHeight});
    button->on(Control::UpInside, this, "move", [this, kind] { shortcutSelected(kind); });
    addSubview(button);
    buttons_ << button;
    x += width;
  }
  setBounds({0, 0, x + kEnds, kHeight});  // its middle stays
}

void ShortcutsBar::folderShorcutChangeAnimation(bool animated) {
  for (int i = 0; i < buttons_.size(); ++i) buttons_[i]->setSelected(kinds_[i] == current_);
  const auto button = buttons_.value(kinds_.indexOf(current_));
  if (!button) return;
  const QRectF word = button->frame().adjusted(kPadding, 0, -kPadding, 0);
  animate({.seconds = animated ? 0.2 : 0}, [&] { underline_->setFrame({word.x(), kUnderline, word.width(), 1}); });
}

void ShortcutsBar::shortcutSelected(FolderKind kind) {
  const auto isOfKind = [kind](const StackSlot& place) { return shortcutOf(place.folderKind) == kind; };
  if (kind != FolderKind::User) return moveToIndex(int(std::ranges::find_if(places_, isOfKind) - places_.begin()));
  // Back to the nearest of the user's folders: the last one.
  if (isOfKind(places_.value(shown_))) return;
  moveToIndex(int(places_.rend() - std::find_if(places_.rbegin(), places_.rend(), isOfKind)) - 1);
}

void ShortcutsBar::setOpenness(double openness) {
  setCenter({center().x(), kTop + kHeight / 2 - 2 * kTop * openness});
  setAlpha(1 - openness);
}
