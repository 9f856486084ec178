#include "ui/tools/paper_picker.h"

#include <cmath>

#include "document/current_paper.h"
#include "engine/engine.h"
#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/look.h"
#include "ui/tools/host.h"
#include "ui/tools/paper_card.h"

namespace {
constexpr double kStep = 245, kMargin = 20, kTop = 4, kMark = 25;
constexpr double kCardWidth = PaperCard::kSheet.width(), kCardHeight = PaperCard::kSheet.height();
constexpr int kPapers = 14;  // the last two of the table are sheets of the phone's list
const char* const kPaperTitles[kPapers] = {"Plain",     "Fine grain", "Drawing block", "Watercolour", "Recycled",
                                           "Cardboard", "Wood",       "Cold pressed",  "Small grain", "Canvas",
                                           "Lines",     "Squares",    "Dots",          "Pattern"};
const char* const kColorTitles[] = {"White", "Black", "Last colour", "Another colour"};
const QString kLastColor = "QuilloraLastPaperColor";

CurrentPaper& paper() { return CurrentPaper::shared(); }

ColorComponents lastColor() {
  ColorComponents result{230 / 255.f, 190 / 255.f, 130 / 255.f, 1};
  const QByteArray stored = app().defaults.value(kLastColor).toByteArray();
  std::array<float, 3> rgb;
  if (stored.size() != sizeof rgb) return result;
  std::memcpy(rgb.data(), stored.data(), sizeof rgb);
  for (float part : rgb)
    if (!std::isfinite(part)) return result;
  for (int i = 0; i < 3; ++i) result[i] = std::clamp(rgb[i], 0.f, 1.f);
  return result;
}

enum ColorKind { White, Black, Last, Another };

ColorKind kindOf(const ColorComponents& c) {
  auto all = [&](float value) {
    return std::all_of(c.begin(), c.begin() + 3, [&](float part) { return std::abs(part - value) < 0.004f; });
  };
  return all(0) ? Black : all(1) ? White : Last;
}

// What is neither white nor black can be chosen again.
void keepLastColor() {
  const ColorComponents& c = paper().paperColor;
  if (kindOf(c) == Last)
    app().defaults.set(kLastColor, QByteArray(reinterpret_cast<const char*>(c.data()), 3 * sizeof(float)));
}
}  // namespace

namespace {
struct Mark : View {  // the accent disc with its tick
  Mark() : View(QRectF(0, 0, kMark, kMark)) { setUserInteractionEnabled(false); }
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    painter.setBrush(colorNamed("accent"));
    painter.drawEllipse(bounds());
    painter.setPen(QPen(Qt::white, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    painter.drawPolyline(QPolygonF({{7.6, 13}, {11.2, 16.6}, {17.6, 9.4}}));
  }
};
}  // namespace

void QuilloraPaperPickerViewController::loadView() {
  const QSizeF screen = app().device.screen;
  auto root = make<View>(QRectF({}, screen));
  root->setBackgroundColor(colorNamed("r_background"));
  setView(root);

  auto title = makeTitle(tr("Paper"), {screen.width() / 2 - 200, 8, 400, 48});
  title->setAlignment(Qt::AlignCenter);
  root->addSubview(title);
  auto button = [&](const char* text, double x, Qt::Alignment side, bool goesOn,
                    void (QuilloraPaperPickerViewController::*action)()) {
    auto made = makeTextButton(tr(text), {x, 8, 160, 48}, side, goesOn);
    made->on(Control::UpInside, this, text, action);
    root->addSubview(made);
  };
  using Self = QuilloraPaperPickerViewController;
  button("Cancel", 20, Qt::AlignLeft, false, &Self::cancel);
  button("OK", screen.width() - 180, Qt::AlignRight, true, &Self::ok);

  const double top = 80 + (screen.height() - 768) / 2 + 96;
  grains_ = addRow(tr("Texture"), top, 2 * kMargin + kStep * kPapers - (kStep - kCardWidth));
  colors_ = addRow(tr("Colour"), top + 240, screen.width());
  for (int index = 0; index < kPapers; ++index) {
    auto card = make<PaperCard>(QPointF(kMargin + kStep * index, kTop), tr(kPaperTitles[index]));
    card->on(Control::UpInside, this, "changeGrain", [this, index] { changeGrainIndex(index); });
    grains_->addSubview(card);
    grainCards_ << card;
  }
  for (int kind = White; kind <= Another; ++kind) {
    auto card = make<PaperCard>(QPointF(kMargin + kStep * kind, kTop), tr(kColorTitles[kind]));
    if (kind == Black) card->setColor(Qt::black);
    if (kind == Another) card->setIcon("bt.palette");
    card->on(Control::UpInside, this, "changeColor", [this, kind] { changeColor(kind); });
    colors_->addSubview(card);
    colorCards_ << card;
  }
  grainBookmark_ = make<Mark>();
  colorBookmark_ = make<Mark>();
  grains_->addSubview(grainBookmark_);
  colors_->addSubview(colorBookmark_);
  loadTextures();

  auto arrow = [&](const char* icon, double x, int direction) {
    auto made = makeIconButton(icon, {x, top + 80, 46, 46});
    made->setBackgroundColor(QColor(255, 255, 255, 230));
    made->setCornerRadius(23);
    made->on(Control::UpInside, this, icon, [this, direction] { page(direction); });
    root->addSubview(made);
    return made;
  };
  leftButton_ = arrow("fm.bt.back", 10, -1);
  rightButton_ = arrow("fm.bt.next", screen.width() - 56, 1);
}

// The papers are large: workers read them, and the sheets show them as they come.
void QuilloraPaperPickerViewController::loadTextures() {
  for (auto& card : grainCards_) {
    const QString name = CurrentPaper::paperNameAtIndex(int(grainCards_.indexOf(card)));
    if (name.isEmpty()) continue;
    auto texture = std::make_shared<QImage>();
    loop().work(
        Priority::High,
        [texture, path = app().bundle.path("papers/" + name)] {
          *texture = QImage(path).convertToFormat(QImage::Format_RGB32);
        },
        [texture, card] { card->setTexture(*texture); });
  }
}

Ref<ScrollView> QuilloraPaperPickerViewController::addRow(const QString& title, double y, double width) {
  auto caption = makeCaption(title, {kMargin, y, 300, 24});
  caption->setTextColor(colorNamed("quiet.table"));
  auto row = make<ButtonScrollView>(QRectF(0, y + 24, app().device.screen.width(), 190));
  row->setContentSize({width, 190});
  row->delegate = this;
  view().addSubview(caption);
  view().addSubview(row);
  fadingViews_ << caption;
  return row;
}

void QuilloraPaperPickerViewController::setDefault() {
  paper().loadDefaults();
  paper().setPaper(false);
}

QuilloraPaperPickerViewController::State QuilloraPaperPickerViewController::current() {
  return {paper().paperName(), paper().paperColor};
}

void QuilloraPaperPickerViewController::restore(const State& state) {
  paper().setPaperName(state.name);
  paper().paperColor = state.color;
}

void QuilloraPaperPickerViewController::storeState(bool forNewDrawing) {
  saved_ = current();
  forNewDrawing_ = forNewDrawing;
  if (forNewDrawing) paper().loadDefaults();
}

// --- Choosing ----------------------------------------------------------------------------------------------------

void QuilloraPaperPickerViewController::changeGrainIndex(int index) {
  paper().setPaperName(CurrentPaper::paperNameAtIndex(index));
  setCurrent();
}

void QuilloraPaperPickerViewController::changeColor(int kind) {
  switch (kind) {
    case White:
      paper().paperColor = {1, 1, 1, 1};
      break;
    case Black:
      paper().paperColor = {0, 0, 0, 1};
      break;
    case Last:
      paper().paperColor = lastColor();
      break;
    case Another:
      // The colour is mixed over the drawing itself; a new drawing is made first.
      if (forNewDrawing_) return confirm([this] { pickColor(); });
      return drawingScreen()->closePaperPicker(true, [this] { pickColor(); });
  }
  setCurrent();
}

void QuilloraPaperPickerViewController::setCurrent() {
  if (!isViewLoaded()) return;
  const int grain = CurrentPaper::indexOfPaperName(paper().paperName()) % kPapers, kind = kindOf(paper().paperColor);
  keepLastColor();
  colorCards_[Last]->setColor(opaqueColor(lastColor()));
  for (auto& card : grainCards_) card->setColor(opaqueColor(paper().paperColor));
  auto mark = [](View& bookmark, const QList<Ref<PaperCard>>& cards, int chosen) {
    bookmark.setCenter(cards[chosen]->frame().topLeft() + QPointF(kCardWidth, kCardHeight) / 2);
    for (auto& card : cards) card->setChosen(card == cards[chosen]);
  };
  mark(*grainBookmark_, grainCards_, grain);
  mark(*colorBookmark_, colorCards_, kind);
}

void QuilloraPaperPickerViewController::sendPaper(bool record) {
  paper().setPaper(record);
  if (auto* canvas = drawingScreen()->quilloraView()) canvas->setNeedsDisplay();
}

// A new paper takes the background layer's place, so the same one must not be laid down again.
void QuilloraPaperPickerViewController::layDown(const State& before) {
  if (current() == before) return;
  QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
  sendPaper(true);
}

void QuilloraPaperPickerViewController::ok() { confirm({}); }

void QuilloraPaperPickerViewController::confirm(std::function<void()> then) {
  if (!saved_) return;
  const State before = *std::exchange(saved_, std::nullopt);
  paper().storeDefaults();
  if (!forNewDrawing_) layDown(before);
  drawingScreen()->closePaperPicker(false, std::move(then));
}

void QuilloraPaperPickerViewController::cancel() {
  if (!saved_) return;
  restore(*std::exchange(saved_, std::nullopt));
  drawingScreen()->closePaperPicker(true, {});
}

// --- A colour of one's own, over the drawing ---------------------------------------------------------------------

void QuilloraPaperPickerViewController::pickColor() {
  View* screen = drawingScreen()->screenView();
  if (picker_ || !screen) return;
  drawingScreen()->popAllBoxAndMenu(true);
  if (!saved_) saved_ = current();  // otherwise the sheet has kept what was there before another texture was chosen
  colorSent_ = false;
  picker_ = make<QuilloraColorPickerViewController>();
  picker_->coversScreen = true;  // a stroke in between would be undone by Cancel
  picker_->setupWithColor(opaqueColor(paper().paperColor));
  picker_->delegate = this;
  picker_->showIn(*screen);
}

void QuilloraPaperPickerViewController::colorPickerUpdatedWithColor(QuilloraColorPickerViewController&,
                                                                    const QColor& color, bool) {
  paper().paperColor = opaqueComponents(color);
  // All changes together are one step: the first keeps the background as it was.
  const bool first = !std::exchange(colorSent_, true);
  if (first) {
    QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
    Engine_OpenUndoGroup();  // what is undone inside it can't be redone later
  }
  sendPaper(first);
}

void QuilloraPaperPickerViewController::colorPickerAcceptedWithColor(QuilloraColorPickerViewController&,
                                                                     const QColor&) {
  keepLastColor();
  paper().storeDefaults();
  if (colorSent_)
    Engine_CloseUndoGroup();
  else
    layDown(*saved_);
  removePicker();
}

void QuilloraPaperPickerViewController::colorPickerWillDismiss(QuilloraColorPickerViewController&) {
  restore(*saved_);
  if (colorSent_) {
    Engine_Undo();
    Engine_CloseUndoGroup();
    if (auto* canvas = drawingScreen()->quilloraView()) canvas->setNeedsDisplay();
  }
  removePicker();
}

void QuilloraPaperPickerViewController::removePicker() {
  saved_.reset();
  if (auto picker = std::exchange(picker_, nullptr)) picker->removeFromScreen();
  drawingScreen()->colorPickerDidDismiss();
}

// --- Scrolling ---------------------------------------------------------------------------------------------------

void QuilloraPaperPickerViewController::scrollToMarker(ScrollView& row, const View& marker, bool animated) {
  row.setContentOffset(row.clamped({marker.center().x() - row.width() / 2, 0}), animated);
}

void QuilloraPaperPickerViewController::page(int direction) {
  for (auto& button : {leftButton_, rightButton_}) button->setHidden(true);
  grains_->setContentOffset(grains_->clamped(grains_->contentOffset() + QPointF(direction * grains_->width(), 0)),
                            true);
}

void QuilloraPaperPickerViewController::showArrows() {
  const double x = grains_->contentOffset().x();
  leftButton_->setHidden(x < 1);
  rightButton_->setHidden(x + grains_->width() > grains_->contentSize().width() - 1);
}

void QuilloraPaperPickerViewController::scrollViewWillBeginDragging(ScrollView& row) {
  if (&row != grains_.get()) return;
  for (auto& button : {leftButton_, rightButton_}) button->setHidden(true);
}

void QuilloraPaperPickerViewController::prepareAnimationToOpen() {
  view();
  setCurrent();
  for (auto& view : fadingViews_) view->setAlpha(0);
  grains_->setContentOffset({0, 0});
  showArrows();
}

void QuilloraPaperPickerViewController::animateToOpen() {
  animate({.seconds = 1 / 3.0, .delay = 1 / 3.0}, [this] {
    for (auto& view : fadingViews_) view->setAlpha(1);
  });
  animate(
      {.seconds = 0.8, .delay = 1 / 6.0, .touches = true}, [this] { scrollToMarker(*grains_, *grainBookmark_, false); },
      [self = Weak<QuilloraPaperPickerViewController>(this)] {
        if (self) self->showArrows();
      });
}
