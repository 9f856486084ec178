#include "screens/gallery/phone/folder_view.h"

#include "document/store/quillora_file_manager.h"
#include "screens/gallery/cloud/cloud_controls.h"
#include "screens/gallery/folders/cover_view.h"
#include "screens/gallery/phone/phone_layout.h"
#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "ui/common/look.h"
#include "ui/help/decks/help_view.h"

namespace {
constexpr QRectF kBook(22, 16, 276, 452), kLabel(50, 396, 192, 56), kBanner(50, 396, 220, 56);
constexpr double kCorner = 12, kSpine = 22, kButton = 42;
constexpr QColor kLabelPaper(0xfd, 0xfc, 0xf7), kForeignInk(144, 144, 144);
constexpr QColor kDisc(31, 31, 31, 107);

QFont spaced(QFont font, double kerning) {
  font.setLetterSpacing(QFont::AbsoluteSpacing, kerning);
  return font;
}

FolderCover firstPattern() {  // stands in until the cover arrives, as on a tablet
  return {.kind = FolderCover::Drawings, .background = imageNamed("quillora.folders.pattern.1.png").pixels};
}

FolderCover plainCloth(const QColor& color) {
  QImage cloth(1, 1, QImage::Format_RGB32);
  cloth.fill(color);
  return {.kind = FolderCover::Drawings, .background = cloth};
}
}  // namespace

class QuilloraIPhoneFolderView::Book : public View {
 public:
  Book() : View(kBook) {
    setUserInteractionEnabled(false);
    setCornerRadius(kCorner);
    setShadow({QColor(0, 0, 0, 41), 8, {0, 4}});
  }
  void setCloth(const FolderCover& cover) {
    cover_ = cover;
    setNeedsDisplay();
  }
  void setPicture(const QImage& picture) {
    setCloth({.kind = FolderCover::Picture, .background = picture, .tile = false});
  }
  QColor color() const { return cover_.background.pixelColor(cover_.background.rect().center()).rgb(); }

 private:
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    for (const QBrush& coat : {QBrush(Qt::white), clothBrush(cover_, bounds().size()), spine()}) {
      painter.setBrush(coat);
      painter.drawRoundedRect(bounds(), kCorner, kCorner);
    }
  }
  QBrush spine() const {
    if (cover_.kind != FolderCover::Drawings) return {};
    QLinearGradient folds(0, 0, kSpine, 0);
    folds.setStops({{0, QColor(0, 0, 0, 41)},
                    {5 / kSpine, QColor(255, 255, 255, 36)},
                    {12 / kSpine, QColor(0, 0, 0, 26)},
                    {15 / kSpine, QColor(255, 255, 255, 26)},
                    {1, QColor(255, 255, 255, 0)}});
    return folds;
  }
  FolderCover cover_ = firstPattern();
};

QuilloraIPhoneFolderView::QuilloraIPhoneFolderView(Ref<QuilloraFileManager> store)
    : Control(QRectF({}, PhoneGalleryLayout::kFolder)),
      store_(std::move(store)),
      book_(make<Book>()),
      shade_(make<View>(kBook)),
      ordinaryView_(make<QuilloraPassthroughView>(bounds())),
      listedView_(make<QuilloraPassthroughView>(bounds())),
      specialFolderLabel_(make<Label>(kBanner)) {
  const double scale = PhoneGalleryLayout(app().device).scale();
  setTransform(QTransform::fromScale(scale, scale));
  shade_->setBackgroundColor(QColor(0, 0, 0, 26));
  shade_->setCornerRadius(kCorner);
  shade_->setUserInteractionEnabled(false);
  shade_->setHidden(true);
  specialFolderLabel_->setBackgroundColor(kLabelPaper);
  specialFolderLabel_->setCornerRadius(3);
  specialFolderLabel_->setUserInteractionEnabled(false);
  for (const auto& part : QList<Ref<View>>{book_, shade_, ordinaryView_, specialFolderLabel_}) addSubview(part);

  addLabel();
  ordinaryView_->addSubview(listedView_);
  editButton_ = addButton(*ordinaryView_, "folder.color", {270, 424}, [this] { edit(); });
  helpButton_ = addButton(*listedView_, "gallery.help", {270, 47}, [this] { help(); });
  helpButton_->setImage(imageNamed("fm.bt.help.OFF"));
  for (const int state : {Control::Normal, Control::Highlighted}) helpButton_->useForegroundTint(true, state);
  iCloudButton_ = addButton(*listedView_, "folder.cloud", {220, 47}, [this] {
    if (const auto index = folder()) showICloudPopUpForFolderAtIndex(*store_, *index, *iCloudButton_);
  });
  setOffers({});
}

QuilloraIPhoneFolderView::~QuilloraIPhoneFolderView() {
  if (colorPicker_) colorPicker_->removeFromScreen();
}

Ref<DrawingPimmButton> QuilloraIPhoneFolderView::addButton(View& to, const char* name, QPointF center,
                                                           std::function<void()> action) {
  const auto button = make<DrawingPimmButton>(QRectF(0, 0, kButton, kButton));
  button->setCenter(center);
  button->setCornerRadius(kButton / 2);
  button->setName(name);
  button->on(Control::UpInside, this, name, std::move(action));
  to.addSubview(button);
  return button;
}

void QuilloraIPhoneFolderView::addLabel() {
  const auto paper = make<View>(kLabel);
  paper->setBackgroundColor(kLabelPaper);
  paper->setCornerRadius(3);
  paper->setUserInteractionEnabled(false);
  titleTextField_ = make<TextField>(QRectF(kLabel.topLeft(), QSizeF(kLabel.width(), 40)));
  titleTextField_->setBackgroundColor({});
  titleTextField_->setFont(systemFont(20));
  titleTextField_->delegate = this;
  titleCover_ = make<Control>(kLabel);  // the owner's line belongs to it
  titleCover_->setName("folder.title");
  titleCover_->on(Control::UpInside, this, "edit", [this] { titleTextField_->becomeFirstResponder(); });
  ownerLabel_ = make<Label>(QRectF(12, 33, kLabel.width() - 24, 14));
  ownerLabel_->setFont(spaced(systemFont(11, 600), 0.8));
  paper->addSubview(ownerLabel_);
  ordinaryView_->addSubview(paper);
  ordinaryView_->addSubview(titleTextField_);
  ordinaryView_->addSubview(titleCover_);
}

bool QuilloraIPhoneFolderView::pointInside(QPointF point) const { return kBook.contains(point); }

void QuilloraIPhoneFolderView::stateChanged() { shade_->setHidden(!highlighted()); }

// --- What it shows -----------------------------------------------------------------------------------------------

std::optional<int> QuilloraIPhoneFolderView::folder() const { return folderOfSlot(*store_, place_); }

void QuilloraIPhoneFolderView::showFolder(int folder) {
  place_ = slotForFolder(*store_, folder);
  const bool ordinary = place_.folderKind == FolderKind::User;
  ordinaryView_->setHidden(!ordinary);
  specialFolderLabel_->setHidden(ordinary);
  if (ordinary)
    showOrdinaryFolder(folder);
  else
    showSpecialFolder(place_.folderKind);
}

void QuilloraIPhoneFolderView::showOrdinaryFolder(int folder) {
  FolderCover cover = store_->visualForFolderAtIndex(folder);
  if (cover.background.isNull()) cover.background = firstPattern().background, cover.tile = true;
  if (!colorPicker_) book_->setCloth(cover);
  if (!titleTextField_->isEditing()) setTitle(cover.title);
  setOwner(cover.owner, cover.own);
  cloud_ = cover.cloud;
  showButtons(cover.background.width() > 1);  // a plain colour is a single pixel
}

void QuilloraIPhoneFolderView::setOwner(const QString& owner, bool isThisDevice) {
  owner_ = owner;
  const QColor ink = isThisDevice ? QColor(Qt::black) : kForeignInk;
  titleTextField_->setTextColor(ink);
  ownerLabel_->setTextColor(ink);
  ownerLabel_->setText(owner.toUpper());
}

void QuilloraIPhoneFolderView::showSpecialFolder(FolderKind kind) {
  const bool activities = kind == FolderKind::Activities;
  specialFolderLabel_->setLook({.font = spaced(systemFont(17, 600), activities ? 0 : 3), .alignment = Qt::AlignCenter});
  if (kind != FolderKind::Community) {
    specialFolderLabel_->setText(activities ? tr("Daily Activities") : tr("INSPIRED"));
    return book_->setPicture(imageNamed(activities ? "Activities Cover" : "Groupe -1").pixels);
  }
  specialFolderLabel_->setText(tr("COMMUNITY"));
  book_->setPicture(imageNamed("Folder-inspired-pattern").pixels);
  QuilloraCommunityFolder::getCommunityFolder().preloadItemForAnimation(this, [this](const QImage& picture) {
    if (place_.folderKind == FolderKind::Community) book_->setPicture(picture);
  });
}

// On a pattern they need a disc to be seen.
void QuilloraIPhoneFolderView::showButtons(bool patterned) {
  const QColor contrast = !patterned && qGray(color().rgb()) > 0.9 * 255 ? Qt::black : Qt::white;
  for (const auto& button : {editButton_, helpButton_, iCloudButton_})
    button->setBackgroundColor(patterned ? kDisc : QColor());
  editButton_->setImage(imageNamed("bt.palette").tinted(contrast));
  helpButton_->setTint(contrast);
  helpButton_->setup();
  iCloudButton_->setImage(imageNamed(cloudMarkOf(cloud_)).tinted(contrast));
  iCloudButton_->setHidden(cloud_ == FolderCover::Cloud::Off);
}

void QuilloraIPhoneFolderView::setOffers(Offers offers) {
  titleTextField_->setUserInteractionEnabled(offers.title);
  titleCover_->setUserInteractionEnabled(offers.title);
  editButton_->setHidden(!offers.color);
}

void QuilloraIPhoneFolderView::setListed(bool listed) { listedView_->setAlpha(listed ? 1 : 0); }

// --- A new colour, a new title -----------------------------------------------------------------------------------

QColor QuilloraIPhoneFolderView::color() const { return book_->color(); }

void QuilloraIPhoneFolderView::setColor(const QColor& color) {
  book_->setCloth(plainCloth(color));
  showButtons(false);
}

void QuilloraIPhoneFolderView::edit() {
  if (colorPicker_ || !window()) return;
  titleTextField_->resignFirstResponder();
  colorPicker_ = make<QuilloraColorPickerViewController>(QuilloraColorPickerViewController::Light);
  colorPicker_->coversScreen = true;
  colorPicker_->setupWithColor(color());
  colorPicker_->delegate = this;
  colorPicker_->showIn(window()->root());
}

void QuilloraIPhoneFolderView::help() { showHelpDeck("help.filemanager.iphone.folders"); }

void QuilloraIPhoneFolderView::endEditing() {
  titleTextField_->resignFirstResponder();
  if (!colorPicker_) return;
  if (mixedColor_) delegate->folderViewDidChangeColor(*this, *mixedColor_);
  colorPickerWillDismiss(*colorPicker_);
}

void QuilloraIPhoneFolderView::colorPickerUpdatedWithColor(QuilloraColorPickerViewController&, const QColor& color,
                                                           bool) {
  mixedColor_ = color;
  setColor(color);
}

void QuilloraIPhoneFolderView::colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor& color) {
  delegate->folderViewDidChangeColor(*this, color);
}

void QuilloraIPhoneFolderView::colorPickerWillDismiss(QuilloraColorPickerViewController&) {
  mixedColor_.reset();
  std::exchange(colorPicker_, nullptr)->removeFromScreen();
  if (const auto index = folder()) showFolder(*index);
}

void QuilloraIPhoneFolderView::textFieldDidBeginEditing(TextField& field) {
  titleCover_->setHidden(true);
  delegate->folderViewWillChangeTitle(*this, field.text());
  field.selectAll();
}

void QuilloraIPhoneFolderView::textFieldWillCancel(TextField& field) {
  if (const auto index = folder()) field.setText(store_->folderTitleAtIndex(*index));
}

void QuilloraIPhoneFolderView::textFieldDidEndEditing(TextField& field) {
  titleCover_->setHidden(false);
  delegate->folderViewDidChangeTitle(*this, field.text().trimmed());
}
