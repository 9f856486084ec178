#include "screens/gallery/phone/folder_list.h"

#include "document/cloud/cloud_drive.h"
#include "document/store/quillora_file_manager.h"
#include "kit/animate.h"
#include "kit/controls/alert.h"
#include "kit/overlay.h"
#include "screens/gallery/cloud/global_cloud_button.h"
#include "screens/gallery/folder_rules.h"
#include "screens/gallery/folders/folder_deletion.h"
#include "services/app.h"
#include "ui/common/play_audio.h"

namespace {
using List = QuilloraIPhoneFolderViewController;
constexpr double kAddHeight = 120, kAddOverlap = 30;  // with the last row's margin
constexpr double kCloudFade = 20;
constexpr double kLookAgain = 0.1;  // seconds

void shiftTo(View& row, double x) { row.setCenter({x, row.center().y()}); }
}  // namespace

List::QuilloraIPhoneFolderViewController(Ref<QuilloraFileManager> store)
    : store_(std::move(store)), layout_(app().device) {
  app().notices.observe(kCloudStateNotification, this, "cloud", [this](const Notice&) { resetFolders(); });
}

List::~QuilloraIPhoneFolderViewController() { app().notices.forget(this); }

void List::loadView() {
  const auto root = make<View>(QRectF({}, app().device.screen));
  setView(root);
  scrollView_ = make<DrawingPimmScrollView>(root->bounds());
  scrollView_->delegate = this;
  root->addSubview(scrollView_);

  addFolderButton_ = make<DrawingPimmButton>(QRectF(0, 0, root->width(), kAddHeight));
  addFolderButton_->setImage(imageNamed("plus.iphone", {40, 40}).tinted(colorNamed("quiet")));
  addFolderButton_->setName("New folder");
  addFolderButton_->setHidden(!canAddFolder_);
  addFolderButton_->on(Control::UpInside, this, "add", [this] { addFolder(); });
  scrollView_->addSubview(addFolderButton_);

  iCloudButton_ = make<GlobalCloudButton>(QRectF(root->width() - 58, app().device.safeArea.top() + 6, 50, 50));
  iCloudButton_->setHidden(!canAddFolder_);
  root->addSubview(iCloudButton_);
  presentOverlay(*root, {.cancel = [this] { selectFolder(*folderViews_[positionOfOpenFolder()]); }, .modal = false});

  // The open folder's row takes the cover's place, and its neighbours come in.
  {
    NoAnimation none;
    createFolderViews();
    placeRows();
    const int open = positionOfOpenFolder();
    scrollToRow(open);
    sendNeighboursAway(open, centreOfRow(open));
  }
  animate({.touches = true}, [this] {
    placeRows();
    addFolderButton_->setAlpha(1);
  });
}

// --- The rows ----------------------------------------------------------------------------------------------------

Ref<List::Row> List::makeRow() {
  const auto row = make<Row>(store_);
  row->setName("folder");
  row->setOffers({.title = canAddFolder_, .color = canAddFolder_});
  row->on(Control::UpInside, this, "select", [this, row = row.get()] { selectFolder(*row); });
  row->delegate = this;
  const auto swipe = make<Swipe>();
  swipe->direction = Swipe::Left;
  swipe->on(this, "delete", [this, row = row.get()](Gesture&) { deleteFolder(*row); });
  if (canAddFolder_) row->addGestureRecognizer(swipe);
  scrollView_->addSubview(row);
  return row;
}

// Rows that are there already stay.
void List::createFolderViews() {
  QList<Ref<Row>> before = std::exchange(folderViews_, {});
  for (int folder = store_->numberOfFolders() - 1; folder >= 0; --folder) {
    const StackSlot place = slotForFolder(*store_, folder);
    if (!canAddFolder_ && !rulesOf(place.folderKind).takesDrawings && folder != store_->currentFolderIndex()) continue;
    const auto known = std::ranges::find(before, place, &Row::place);
    const bool isNew = known == before.end();
    folderViews_ << (isNew ? makeRow() : before.takeAt(known - before.begin()));
    if (isNew || place.folderKind == FolderKind::User) folderViews_.last()->showFolder(folder);
  }
  for (const auto& gone : before) gone->removeFromSuperview();
}

void List::resetFolders() {
  if (busy_ || std::ranges::any_of(folderViews_, &Row::isEditing))
    return loop().after(kLookAgain, this, "folders", [this] { resetFolders(); });
  createFolderViews();
  placeRows();
}

QPointF List::centreOfRow(int position) const {
  return layout_.coverInTheMiddle() + QPointF(0, position * layout_.folderHeight());
}

void List::placeRows() {
  for (int i = 0; i < folderViews_.size(); ++i) folderViews_[i]->setCenter(centreOfRow(i));
  const QPointF last = centreOfRow(int(folderViews_.size()) - 1);
  const double bottom = last.y() + layout_.folderHeight() / 2;
  addFolderButton_->setCenter({last.x(), bottom - kAddOverlap + kAddHeight / 2});
  const double withButton = canAddFolder_ ? addFolderButton_->frame().bottom() + app().device.safeArea.bottom() : 0;
  scrollView_->setContentSize({view().width(), std::max(withButton, last.y() + view().height() / 2)});
}

void List::scrollToRow(int position) { scrollView_->setContentOffset({0, position * layout_.folderHeight()}); }

// Off the screen, for a row that stands at `to`.
void List::sendNeighboursAway(int position, QPointF to) {
  const QRectF shown = scrollView_->bounds();
  const double row = layout_.folderHeight();
  const double above = std::min(shown.top() - row / 2, to.y() - row), below = shown.bottom() + row / 2;
  for (int i = 0; i < folderViews_.size(); ++i)
    if (i != position && folderViews_[i]->frame().intersects(shown))
      folderViews_[i]->setCenter({to.x(), i < position ? above : below});
  addFolderButton_->setAlpha(0);
}

int List::positionOf(const Row& row) const {
  return int(std::ranges::find(folderViews_, &row, &Ref<Row>::get) - folderViews_.begin());
}

int List::positionOfOpenFolder() const {
  const StackSlot open = slotForFolder(*store_, store_->currentFolderIndex());
  const auto found = std::ranges::find(folderViews_, open, &Row::place);
  return int(found == folderViews_.end() ? folderViews_.size() - 1 : found - folderViews_.begin());
}

void List::scrollViewDidScroll(ScrollView& scroll) {
  iCloudButton_->setAlpha(std::clamp((kCloudFade - scroll.contentOffset().y()) / kCloudFade, 0., 1.));
}

void List::setBusy(bool busy) {
  busy_ = busy;
  scrollView_->setUserInteractionEnabled(!busy);
}

// --- Choosing, adding, naming ------------------------------------------------------------------------------------

bool List::endEditing() {
  const auto editing = std::ranges::find_if(folderViews_, &Row::isEditing);
  if (editing == folderViews_.end()) return false;
  (*editing)->endEditing();
  return true;
}

void List::selectFolder(Row& row) {
  const auto folder = row.folder();
  if (busy_ || endEditing() || !folder) return;
  setBusy(true);
  bool isCommunity = false;
  const auto finished = delegate->folderViewControllerDidSelectFolderIndex(*this, *folder, row, isCommunity);
  const QPointF cover =
      scrollView_->convertPointFromView(isCommunity ? layout_.coverAbove() : layout_.coverAtRest(), &view());
  animate({}, [&] {
    sendNeighboursAway(positionOf(row), cover);
    row.setCenter(cover);
    row.setListed(false);
    iCloudButton_->setAlpha(0);
  });
  if (finished) loop().after(Motion().seconds, this, "row", [finished] { finished(true); });
}

void List::addFolder() {
  if (endEditing() || !store_->createFolderWithAnyCover("Quillora")) return;
  createFolderViews();
  const int position = int(folderViews_.size()) - 1;
  const Ref<Row> row = folderViews_[position];
  const QPointF aside = centreOfRow(position) - QPointF(view().width(), 0);
  row->setCenter(aside);
  setBusy(true);
  animate({}, [&] {
    placeRows();
    row->setCenter(aside);
    scrollToRow(position);
  });
  loop().after(Motion().seconds, this, "row", [this] {
    animate({}, [this] { placeRows(); });
    setBusy(false);
  });
}

void List::folderViewDidChangeColor(Row& row, const QColor& color) {
  if (const auto folder = row.folder()) store_->setFolderBackgroundColor(color, *folder);
}

// Its field stays above the keyboard, which comes when the typing has begun.
void List::folderViewWillChangeTitle(Row& row, const QString&) {
  Window* const window = view().window();
  if (!window) return;
  const auto lift = [this, window, field = Weak<const View>(&row.titleTextField())] {
    if (!field || window->keyboardHeight() == 0) return;
    const double bottom = field->convertPointToView(field->bounds().bottomLeft(), nullptr).y();
    const double covered = bottom - (window->root().height() - window->keyboardHeight());
    if (covered > 0) scrollView_->setContentOffset(scrollView_->contentOffset() + QPointF(0, covered), true);
  };
  window->keyboardHeightChanged.connect(this, "keyboard", lift);
  lift();
}

void List::folderViewDidChangeTitle(Row& row, const QString& title) {
  if (Window* const window = view().window()) window->keyboardHeightChanged.disconnect(this);
  scrollView_->setContentOffset(scrollView_->clamped(scrollView_->contentOffset()), true);
  const auto folder = row.folder();
  if (!folder) return;
  const QString before = store_->folderTitleAtIndex(*folder);
  if (title == before || !store_->setFolderTitle(title, *folder)) row.setTitle(before);  // the store has said why
}

// --- Deleting ----------------------------------------------------------------------------------------------------

void List::deleteFolder(Row& row) {
  if (busy_ || row.isEditing() || endEditing() || !rulesOf(row.place().folderKind).swipesAway) return;
  setBusy(true);
  animate({}, [&] { shiftTo(row, 0); });
  loop().after(Motion().seconds, this, "row", [this, held = folderViews_[positionOf(row)]] { askToDelete(held); });
}

void List::askToDelete(const Ref<Row>& row) {
  const Weak<List> self(this);
  const auto putBack = [self] {
    if (!self) return;
    animate({}, [&] { self->placeRows(); });
    self->setBusy(false);
  };
  const auto folder = row->folder();
  if (!folder) return putBack();
  if (const auto refusal = refusalToDeleteFolder(*store_, *folder)) {
    refusal->completion = [putBack](QuilloraAlertView&, int) { putBack(); };
    return refusal->show();
  }
  const auto alert =
      make<QuilloraAlertView>(tr("Delete"), tr("Do you want to delete this folder and all the quillora it contains ?") +
                                                '\n' + tr("This can't be undone."));
  alert->button(tr("Cancel"), QuilloraAlertView::CancelButton, putBack);
  alert->button(tr("Delete"), QuilloraAlertView::Destructive, [self, row] {
    if (self) self->confirmDeletion(row);
  });
  alert->show();
}

// The row goes at once, and comes back if the store has to keep the folder.
void List::confirmDeletion(const Ref<Row>& row) {
  playAudio("Paper.trash.s", "aif");
  animate({}, [&] { shiftTo(*row, -view().width() / 2); });
  loop().after(Motion().seconds, this, "row", [this, row] {
    const int position = positionOf(*row);
    folderViews_.takeAt(position)->removeFromSuperview();
    animate({}, [&] {
      placeRows();
      scrollToRow(std::max(0, position - 1));
    });
  });
  const auto ended = [self = Weak<List>(this)](bool) {
    if (!self) return;
    loop().after(2 * Motion().seconds, self.get(), "deleted", [self] {
      self->setBusy(false);
      self->resetFolders();
    });
  };
  if (const auto folder = row->folder()) return store_->deleteFolderAtIndex(*folder, ended);
  ended(false);  // it went while the question stood
}
