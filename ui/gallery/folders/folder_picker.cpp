#include "ui/gallery/folders/folder_picker.h"

#include "document/cloud/cloud_drive.h"
#include "document/store/folder_names.h"
#include "kit/controls/alert.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/gallery/cloud/cloud_controls.h"

namespace {
constexpr int kColors = 4, kPatterns = 8, kDrawings = 6;
constexpr double kPreview = 0.36, kRow = 150;
const QSizeF kCard(200, 150);

QString pictureOf(const QString& choice) {
  return QString("quillora.folders.%1.%2")
      .arg(QString(choice).replace("__", "."), choice.startsWith('d') ? "jpg" : "png");
}

int numberOf(const QString& choice) { return choice.section("__", 1).toInt(); }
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
  const std::pair<const char*, int> kinds[] = {{"color__%1", store_->currentFolderBackgroundColorIndex()},
                                               {"pattern__%1", store_->currentFolderBackgroundPatternIndex()},
                                               {"drawing__%1", store_->currentFolderBackgroundDrawingIndex()}};
  for (auto [name, index] : kinds)
    if (index != NotFound) return QString(name).arg(index);
  if (cover_.background.isNull()) return "pattern__1";  // it stands in for a cover that isn't there
  const int drawing = store_->currentFolderBackgroundUserDrawingIndex();
  return drawing == NotFound || drawing > store_->numberOfDrawings() ? "current" : QString("user__%1").arg(drawing);
}

QList<GridEntry> QuilloraFolderPickerViewController::clothEntries() const {
  QList<GridEntry> entries;
  for (int i = 0; i < kColors + kPatterns; ++i) {
    const QString choice = i < kColors ? QString("color__%1").arg(i + 1) : QString("pattern__%1").arg(i - kColors + 1);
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
  if (choice_ == "current") entries << GridEntry{choice_, {}, Image(cover_.background, 2)};
  const DrawingEntries drawings = store_->folderDescriptor();
  for (auto i = drawings.size(); i > 0; --i)
    if (!drawings[i - 1].isWaiting) entries << GridEntry{QString("user__%1").arg(i), drawings[i - 1], {}};
  for (int i = 1; i <= kDrawings; ++i) {
    const QString choice = QString("drawing__%1").arg(i);
    entries << GridEntry{choice, {.path = app().bundle.path(pictureOf(choice)), .size = kCard}, {}};
  }
  return entries;
}

void QuilloraFolderPickerViewController::loadView() {
  const QSizeF screen = app().device.screen;
  const double top = (screen.height() - 768) / 2, middle = screen.width() / 2;
  auto root = make<View>(QRectF({}, screen));
  root->setBackgroundColor(app().bundle.color("r_background"));
  setView(root);
  const auto cancel = [self = Weak<QuilloraFolderPickerViewController>(this)] {
    if (self) self->close(true);
  };
  presentOverlay(*root, {.cancel = cancel, .modal = false});

  auto button = [&](const QString& text, double x, Qt::Alignment side, bool goesOn, std::function<void()> action) {
    auto made = makeTextButton(text, {x, 8, 160, 48}, side, goesOn);
    made->on(Control::UpInside, this, "close", std::move(action));
    root->addSubview(made);
  };
  button(tr("Cancel"), 20, Qt::AlignLeft, false, [this] { close(true); });
  button(tr("OK"), screen.width() - 180, Qt::AlignRight, true, [this] { ok(); });
  presentOverlay(*root, {.cancel = [this] { close(true); }, .confirm = [this] { ok(); }, .modal = false});

  titleTextField_ = make<TextField>(QRectF(middle - 160, top + 282, 320, 40));
  titleTextField_->setText(cover_.title);
  titleTextField_->setAlignment(Qt::AlignCenter);
  titleTextField_->on(Control::EditingChanged, this, "title", [this] { showCover(); });
  titleTextField_->on(Control::EditingBegan, this, "select", [this] {
    loop().after(0, this, "select", [this] { titleTextField_->selectAll(); });  // the touch sets the caret first
  });
  root->addSubview(titleTextField_);
  showCover();

  iCloudSyncButton_ = makeTextButton({}, {middle + 176, top + 280, 260, 44}, Qt::AlignLeft);
  iCloudSyncButton_->on(Control::UpInside, this, "cloud", [this] {
    showICloudPopUpForFolderAtIndex(*store_, store_->currentFolderIndex(), *iCloudSyncButton_);
  });
  root->addSubview(iCloudSyncButton_);
  app().notices.observe(kCloudStateNotification, this, "cloud", [this](const Notice&) { updateiCloudViews(); });
  updateiCloudViews();

  cloths_ = addRow(tr("Cloth"), top + 332, clothEntries());
  drawings_ = addRow(tr("Drawing"), top + 544, drawingEntries());
  choose(choice_);
}

void QuilloraFolderPickerViewController::updateiCloudViews() {
  const bool inCloud = store_->isFolderUbiquitous(store_->currentFolderIndex());
  iCloudSyncButton_->setHidden(!inCloud && !store_->isICloudSyncOn());
  iCloudSyncButton_->setImage(imageNamed(inCloud ? "iCloudSync.folderCustomize.ON" : "iCloudSync.folderCustomize.OFF"));
  iCloudSyncButton_->setTitle(inCloud ? tr("Cloud Sync is ON") : tr("Cloud Sync is OFF"));
}

Ref<QuilloraGridView> QuilloraFolderPickerViewController::addRow(const QString& title, double y,
                                                                 const QList<GridEntry>& entries) {
  auto caption = makeCaption(title, {20, y, 300, 24});
  caption->setTextColor(app().bundle.color("quiet.table"));
  const GridParameters lane{
      .marginLeft = 20, .marginRight = 20, .marginTop = 4, .marginBottom = 18, .itemSpacing = 20, .rowHeight = kRow};
  auto row = gridViewWithFiles<QuilloraHorizontalGridView>(entries, lane);
  row->setFrame({0, y + 24, app().device.screen.width(), 4 + kRow + 18});
  row->gridDelegate = this;
  row->layoutForcing();
  view().addSubview(caption);
  view().addSubview(row);
  return row;
}

void QuilloraFolderPickerViewController::gridViewDidSelectElementAtIndex(QuilloraGridView& row, int element) {
  auto* chosen = row.elementAtIndex(element);
  cover_.background = chosen->image().pixels;
  cover_.tile = &row == cloths_.get();
  if (cover_.tile) cover_.background = imageNamed(pictureOf(chosen->entry.key)).pixels;
  wasChosen_ = true;
  choose(chosen->entry.key);
  showCover();
}

void QuilloraFolderPickerViewController::choose(const QString& choice) {
  choice_ = choice;
  for (auto& row : {cloths_, drawings_})
    for (int i = 0; i < row->numberOfElements(); ++i) {
      auto* element = row->elementAtIndex(i);
      element->setChecked(element->entry.key == choice);
      if (element->entry.key == choice) row->scrollRectToVisible(element->frame().adjusted(-20, 0, 20, 0), true);
    }
}

void QuilloraFolderPickerViewController::showCover() {
  cover_.title = titleTextField_->text();
  if (preview_) preview_->removeFromSuperview();
  preview_ = make<CoverView>(cover_);
  preview_->setTransform(QTransform::fromScale(kPreview, kPreview));
  preview_->setCenter({view().width() / 2, titleTextField_->center().y() - 142});
  preview_->setUserInteractionEnabled(false);
  view().addSubview(preview_);
}

void QuilloraFolderPickerViewController::ok() {
  if (!onClose) return;  // another folder may be the open one by now
  const QString title = titleTextField_->text().trimmed();
  if (auto problem = folderTitleProblem(title)) {
    auto alert = make<QuilloraAlertView>(tr("Folder's title"), tr(*problem));
    alert->button(tr("OK"));
    return alert->show();
  }
  close(false);
  // The cover first: a new title is a new directory.
  if (wasChosen_) {
    const int number = numberOf(choice_);
    if (choice_.startsWith("color")) store_->setCurrentFolderBackgroundColorIndex(number);
    if (choice_.startsWith("pattern")) store_->setCurrentFolderBackgroundPatternIndex(number);
    if (choice_.startsWith("drawing")) store_->setCurrentFolderBackgroundDrawingIndex(number);
    if (choice_.startsWith("user")) store_->setCurrentFolderBackgroundUserDrawingIndex(number);
  }
  if (title != store_->currentFolderTitle()) store_->setCurrentFolderTitle(title);
}
