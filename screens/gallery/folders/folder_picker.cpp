#include "screens/gallery/folders/folder_picker.h"

#include "document/cloud/cloud_drive.h"
#include "document/folders/folder_names.h"
#include "kit/animate.h"
#include "kit/controls/alert.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "screens/gallery/cloud/cloud_controls.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/common/page_arrow.h"

namespace {
constexpr int kDrawings = 5;  // of the ready-made ones; the last only covers folders that have it already
constexpr double kPreview = 0.36, kGap = 20, kArrows = 66;  // what they take of each side
constexpr double kBody = 768;                               // the height of all but the buttons in the corners
constexpr double kShortestTitle = 320, kLongestTitle = 520, kGrow = 0.1;  // points; seconds
const QSizeF kCard(200, 150);

QString pictureOf(const QString& choice) {
  return QString("quillora.folders.%1.%2")
      .arg(QString(choice).replace("__", "."), choice.startsWith('d') ? "jpg" : "png");
}

int numberOf(const QString& choice) { return choice.section("__", 1).toInt(); }

// The tab of the kind that was chosen has nothing to do.
void setTabButton(Button& tab, bool enabled) {
  tab.titleLabel().setFont(systemFont(13, enabled ? 400 : 600));
  for (int state : {Control::Normal, Control::Disabled})
    tab.setTitleColor(app().bundle.color(enabled ? "quiet.table" : "ink"), state);
  tab.setEnabled(enabled);
}
}  // namespace

QuilloraFolderPickerViewController::QuilloraFolderPickerViewController(Ref<QuilloraFileManager> store)
    : store_(std::move(store)), cover_(store_->currentFolderVisual()), choice_(currentChoice()) {
  store_->foldersChanged.connect(this, "gone", [this, folder = store_->currentFolderPath()] {
    if (store_->currentFolderPath() != folder) close(true);
  });
}

QuilloraFolderPickerViewController::~QuilloraFolderPickerViewController() { app().notices.forget(this); }

void QuilloraFolderPickerViewController::close(bool cancelled) {
  if (onClose) std::exchange(onClose, {})(cancelled);
}

QString QuilloraFolderPickerViewController::currentChoice() const {
  const int readyMade = store_->currentFolderBackgroundDrawingIndex();
  const std::pair<const char*, int> kinds[] = {{"color__%1", store_->currentFolderBackgroundColorIndex()},
                                               {"pattern__%1", store_->currentFolderBackgroundPatternIndex()},
                                               {"drawing__%1", readyMade > kDrawings ? NotFound : readyMade}};
  for (auto [name, index] : kinds)
    if (index != NotFound) return QString(name).arg(index);
  if (cover_.background.isNull()) return "pattern__1";  // it stands in for a cover that isn't there
  const int drawing = store_->currentFolderBackgroundUserDrawingIndex();
  return drawing == NotFound || drawing > store_->numberOfDrawings() ? "current" : store_->URLAtIndex(drawing - 1);
}

QList<GridEntry> QuilloraFolderPickerViewController::colorEntries() const {
  QList<GridEntry> entries;
  for (int i = 0; i < kCoverColors + kCoverPatterns; ++i) {
    const QString choice =
        i < kCoverColors ? QString("color__%1").arg(i + 1) : QString("pattern__%1").arg(i - kCoverColors + 1);
    entries << GridEntry{choice, {}, drawImage(kCard, app().device.scale, [&](QPainter& painter) {
                           QBrush cloth(imageNamed(pictureOf(choice)).pixels);
                           cloth.setTransform(QTransform::fromScale(0.25, 0.25));
                           painter.fillRect(QRectF({}, kCard), cloth);
                         })};
  }
  return entries;
}

QList<GridEntry> QuilloraFolderPickerViewController::drawingEntries() const {
  QList<GridEntry> entries;
  for (const DrawingEntry& drawing : store_->folderDescriptor())
    if (!drawing.isWaiting) entries << GridEntry{packageOf(drawing), drawing, {}};
  if (choice_ == "current") entries << GridEntry{choice_, {}, Image(cover_.background, 2)};
  for (int i = 1; i <= kDrawings; ++i) {
    const QString choice = QString("drawing__%1").arg(i);
    entries << GridEntry{choice, {.path = app().bundle.path(pictureOf(choice)), .size = kCard}, {}};
  }
  return entries;
}

void QuilloraFolderPickerViewController::loadView() {
  auto root = make<View>(QRectF({}, app().device.screen));
  root->setBackgroundColor(app().bundle.color("r_background"));
  root->setAutoresizingMask(kFills);
  setView(root);
  const double middle = root->width() / 2;
  body_ = make<View>(QRectF(0, (root->height() - kBody) / 2, root->width(), kBody));
  body_->setAutoresizingMask(FlexibleWidth | FlexibleTop | FlexibleBottom);
  heading_ = make<View>(body_->bounds());
  heading_->setAutoresizingMask(FlexibleLeft | FlexibleRight);
  body_->addSubview(heading_);
  root->addSubview(body_);

  auto button = [&](const QString& text, double x, Qt::Alignment side, bool goesOn, std::function<void()> action) {
    auto made = makeTextButton(text, {x, 8, 160, 48}, side, goesOn);
    if (goesOn) made->setTitleColor(colorNamed("accent.table"));
    made->on(Control::UpInside, this, "close", std::move(action));
    if (side == Qt::AlignRight) made->setAutoresizingMask(FlexibleLeft);
    root->addSubview(made);
  };
  button(tr("Cancel"), 20, Qt::AlignLeft, false, [this] { close(true); });
  button(tr("OK"), root->width() - 180, Qt::AlignRight, true, [this] { ok(); });
  const auto title = makeTitle(tr("Cover"), {middle - 160, 8, 320, 48});
  title->setAlignment(Qt::AlignCenter);
  title->setAutoresizingMask(FlexibleLeft | FlexibleRight);
  root->addSubview(title);
  presentOverlay(*root, {.cancel = [this] { close(true); }, .confirm = [this] { ok(); }, .modal = false});

  titleTextField_ = make<QuilloraResizableTextField>(QRectF(middle - kShortestTitle / 2, 282, kShortestTitle, 40));
  titleTextField_->setText(cover_.title);
  titleTextField_->setAlignment(Qt::AlignCenter);
  titleTextField_->on(Control::EditingChanged, this, "title", [this] { textFieldDidChange(); });
  titleTextField_->on(Control::EditingBegan, this, "select", [this] {
    loop().after(0, this, "select", [this] { titleTextField_->selectAll(); });  // the touch sets the caret first
  });
  heading_->addSubview(titleTextField_);
  showCover();

  iCloudSyncButton_ = makeTextButton({}, {0, 280, 230, 44}, Qt::AlignLeft);
  iCloudSyncButton_->on(Control::UpInside, this, "cloud", [this] {
    showICloudPopUpForFolderAtIndex(*store_, store_->currentFolderIndex(), *iCloudSyncButton_);
  });
  heading_->addSubview(iCloudSyncButton_);
  fitTitle();
  app().notices.observe(kCloudStateNotification, this, "cloud", [this](const Notice&) { updateiCloudViews(); });
  updateiCloudViews();

  addRow(colors_, tr("Cloth"), 332, colorEntries());
  addRow(drawings_, tr("Drawing"), 544, drawingEntries());
  changeColorOrDrawing(choice_);
  showArrows();
}

void QuilloraFolderPickerViewController::textFieldDidChange() {
  showCover();
  animate({.seconds = kGrow, .touches = true}, [this] { fitTitle(); });
}

void QuilloraFolderPickerViewController::fitTitle() {
  const QPointF center = titleTextField_->center();
  const double width = std::max(kShortestTitle, titleTextField_->sizeThatFits({kLongestTitle, 0}).width());
  titleTextField_->setFrame({center.x() - width / 2, titleTextField_->frame().y(), width, titleTextField_->height()});
  iCloudSyncButton_->setCenter(center + QPointF((width + iCloudSyncButton_->width()) / 2 + kGap, 0));
}

void QuilloraFolderPickerViewController::updateiCloudViews() {
  const bool inCloud = store_->isFolderUbiquitous(store_->currentFolderIndex());
  iCloudSyncButton_->setHidden(!inCloud && !store_->isICloudSyncOn());
  iCloudSyncButton_->setImage(imageNamed(inCloud ? "iCloudSync.folderCustomize.ON" : "iCloudSync.folderCustomize.OFF"));
  iCloudSyncButton_->setTitle(inCloud ? tr("Cloud Sync is ON") : tr("Cloud Sync is OFF"));
}

void QuilloraFolderPickerViewController::addRow(Row& row, const QString& title, double y,
                                                const QList<GridEntry>& entries) {
  const double width = body_->width();
  row.tab = makeTextButton(title, {20, y - 8, 120, 40}, Qt::AlignLeft);
  row.tab->on(Control::UpInside, this, "tab", [this, &row] { changeTab(row); });
  const GridParameters lane{.marginLeft = kGap,
                            .marginRight = kGap,
                            .marginTop = 4,
                            .marginBottom = 18,
                            .itemSpacing = kGap,
                            .rowHeight = kCard.height()};
  row.cards = gridViewWithFiles<QuilloraHorizontalGridView>(entries, lane);
  row.cards->setFrame({0, y + 24, width, 4 + kCard.height() + 18});
  row.cards->gridDelegate = this;
  row.cards->showsIndicators = false;  // there are the arrows
  row.cards->layoutForcing();
  const double middle = y + 28 + kCard.height() / 2;
  row.left = makePageArrow(false, {kArrows / 2, middle});
  row.right = makePageArrow(true, {width - kArrows / 2, middle});
  for (const Ref<View>& part : QList<Ref<View>>{row.tab, row.cards, row.left, row.right}) body_->addSubview(part);
  row.cards->setAutoresizingMask(FlexibleWidth);
  row.right->setAutoresizingMask(FlexibleLeft);
  row.left->on(Control::UpInside, this, "page", [&row] { page(row, -1); });
  row.right->on(Control::UpInside, this, "page", [&row] { page(row, 1); });
}

void QuilloraFolderPickerViewController::page(const Row& row, int pages) {
  const double pitch = kCard.width() + kGap, whole = std::floor((row.cards->width() - 2 * kArrows) / pitch);
  const QPointF way(pages * std::max(4.0, whole) * pitch, 0);
  row.cards->setContentOffset(row.cards->clamped(row.cards->contentOffset() + way), true);
}

void QuilloraFolderPickerViewController::showArrows() {
  for (const Row* row : {&colors_, &drawings_}) {
    if (!row->left) continue;
    const double offset = row->cards->contentOffset().x();
    row->left->setHidden(offset <= 0);
    row->right->setHidden(offset >= row->cards->contentSize().width() - row->cards->width());
  }
}

// The cover gets the first of the other kind whose picture is there: cards far out of sight have let go of theirs.
void QuilloraFolderPickerViewController::changeTab(const Row& row) {
  for (int i = 0; i < row.cards->numberOfElements(); ++i)
    if (!row.cards->elementAtIndex(i)->image().isNull()) return gridViewDidSelectElementAtIndex(*row.cards, i);
}

void QuilloraFolderPickerViewController::gridViewDidSelectElementAtIndex(QuilloraGridView& cards, int element) {
  auto* chosen = cards.elementAtIndex(element);
  if (chosen->image().isNull()) return;  // nothing to see yet
  cover_.background = chosen->image().pixels;
  cover_.tile = &cards == colors_.cards.get();
  if (cover_.tile) cover_.background = imageNamed(pictureOf(chosen->entry.key)).pixels;
  wasChosen_ = true;
  changeColorOrDrawing(chosen->entry.key);
  showCover();
}

void QuilloraFolderPickerViewController::changeColorOrDrawing(const QString& choice) {
  choice_ = choice;
  for (const Row* row : {&colors_, &drawings_}) {
    const int chosen = row->cards->indexOfKey(choice);
    setTabButton(*row->tab, chosen < 0);
    for (int i = 0; i < row->cards->numberOfElements(); ++i) row->cards->elementAtIndex(i)->setChecked(i == chosen);
    if (chosen >= 0)
      row->cards->scrollRectToVisible(row->cards->elementAtIndex(chosen)->frame().adjusted(-kArrows, 0, kArrows, 0),
                                      true);
  }
}

void QuilloraFolderPickerViewController::showCover() {
  cover_.title = titleTextField_->text();
  if (preview_) preview_->removeFromSuperview();
  preview_ = make<CoverView>(cover_);
  preview_->setTransform(QTransform::fromScale(kPreview, kPreview));
  preview_->setCenter({heading_->width() / 2, titleTextField_->center().y() - 142});
  preview_->setUserInteractionEnabled(false);
  heading_->addSubview(preview_);
}

void QuilloraFolderPickerViewController::ok() {
  if (!onClose) return;  // another folder may be the open one by now
  keyWindow()->composingEnds();
  const QString title = titleTextField_->text().trimmed();
  if (auto problem = folderTitleProblem(title)) {
    auto alert = make<QuilloraAlertView>(tr("Folder's title"), tr(*problem));
    alert->button(tr("OK"));
    return alert->show();
  }
  keep();
}

void QuilloraFolderPickerViewController::keep() {
  if (!onClose || !isViewLoaded()) return;
  keyWindow()->composingEnds();
  close(false);
  // The cover first: a new title is a new directory.
  if (wasChosen_) {
    const int number = numberOf(choice_);
    if (choice_.startsWith("color")) store_->setCurrentFolderBackgroundColorIndex(number);
    if (choice_.startsWith("pattern")) store_->setCurrentFolderBackgroundPatternIndex(number);
    if (choice_.startsWith("drawing")) store_->setCurrentFolderBackgroundDrawingIndex(number);
    if (choice_.startsWith('/')) store_->setCurrentFolderBackgroundUserDrawing(choice_, cover_.background);
  }
  const QString title = titleTextField_->text().trimmed();
  if (title != store_->currentFolderTitle() && !folderTitleProblem(title)) store_->setCurrentFolderTitle(title);
}
