#include "screens/gallery/info/communication_folder.h"

#include <QDir>
#include <QFileInfo>

#include "kit/animate.h"
#include "screens/gallery/folders/folder_stack.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "services/regular_file.h"
#include "services/settings.h"
#include "ui/common/look.h"
#include "ui/help/maker_pages.h"

namespace {
constexpr QRectF kCardPicture(0, 132, 512, 384), kCoverPicture(40, 30, 720, 540);
constexpr double kWordsHeight = 170, kCorner = 12, kFadeSeconds = 0.4;

Ref<ImageView> makePicture(QRectF frame) {
  auto picture = make<ImageView>(frame);
  picture->setContentMode(Fill::AspectFill);
  picture->setBackgroundColor(Qt::white);
  picture->setCornerRadius(kCorner);
  picture->setClipsToBounds(true);
  picture->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  return picture;
}

Ref<Label> makeHeading() {
  auto label = make<Label>(QRectF(0, 0, kCardPicture.width(), 32));
  label->setLook({.font = systemFont(22, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.6});
  return label;
}

Ref<Label> makeText() {
  auto label = make<Label>(QRectF(24, 40, kCardPicture.width() - 48, kWordsHeight - 40));
  label->setLook({.font = systemFont(17), .alignment = Qt::AlignHCenter | Qt::AlignTop, .lines = 0});
  return label;
}

QString tableName(const QString& key) {
  return tollenVersion(app().bundle) && key == "QuilloraTutorials" ? "keys-tollen.tsv" : "keys.tsv";
}
}  // namespace

QuilloraCommunicationFolderItem::QuilloraCommunicationFolderItem()
    : View({0, 0, kWidth, kHeight}),
      imageView(makePicture(kCardPicture)),
      buttonsView(make<QuilloraPassthroughView>(kCardPicture)),
      words(make<View>(QRectF(0, kCardPicture.bottom() + 32, kWidth, kWordsHeight))),
      titleLabel(makeHeading()),
      textView(makeText()),
      bottomButton(makeTextButton(tr("More info"), {0, kWordsHeight - 40, kWidth, 40}, Qt::AlignCenter)) {
  bottomButton->setHidden(true);
  bottomButton->on(Control::UpInside, this, "store", [this] {
    QuilloraCommunicationFolder::animate(*bottomButton);
    QuilloraCommunicationFolder::openAppStore();
  });
  for (const Ref<View>& part : QList<Ref<View>>{titleLabel, textView, bottomButton}) words->addSubview(part);
  for (const Ref<View>& part : {Ref<View>(imageView), buttonsView, words}) addSubview(part);
}

void QuilloraCommunicationFolderItem::setInTheMiddle(bool inTheMiddle) {
  for (const Ref<View>& part : {buttonsView, words}) part->setAlpha(inTheMiddle ? 1 : 0);
}

QuilloraCommunicationFolder::QuilloraCommunicationFolder(const QVariantMap& dictionary)
    : QuilloraFolder(dictionary), key_(dictionary.value("key").toString()) {
  table_ = loadTSV(getImageDirectory() + '/' + tableName(key_));
}

void QuilloraCommunicationFolder::openAppStore() { openPage(storePageOfApp(settings().text("store/companion_id"))); }

void QuilloraCommunicationFolder::animate(View& view) {
  view.setBackgroundColor(Qt::lightGray);
  ::animate({.seconds = 1, .touches = true}, [&] { view.setBackgroundColor(Qt::transparent); });
}

QString QuilloraCommunicationFolder::getImageDirectory() const {
  return app().bundle.root() + "/communication/" + key_;
}

QString QuilloraCommunicationFolder::backgroundImageName() const {
  return table_.cover.contains("bgcolor") ? getImageDirectory() + '/' + table_.cover["bgcolor"] : QString();
}

void QuilloraCommunicationFolder::loadPicture(const QString& name, ImageView& into) const {
  if (name.isEmpty()) return;
  const bool isFile = name.endsWith(".jpg", Qt::CaseInsensitive) || name.endsWith(".png", Qt::CaseInsensitive);
  if (!isFile && !QFileInfo(name).isAbsolute()) return into.setImage(imageNamed(name));
  const auto picture = std::make_shared<QImage>();
  loop().work(
      Priority::Normal, [picture, path = QDir(getImageDirectory()).filePath(name)] { *picture = readImageFile(path); },
      [picture, view = Weak<ImageView>(&into)] {
        if (view) view->setImage(Image(*picture, 2));
      });
}

Ref<QuilloraCommunicationFolderItem> QuilloraCommunicationFolder::itemForDrawingAtIndex(int index) {
  const Card& card = table_.cards[index];
  while (drawingItemsBase_.size() <= index) drawingItemsBase_ << make<QuilloraCommunicationFolderItem>();
  const auto& item = drawingItemsBase_[index];
  item->titleLabel->setText(tr(card["title"]));
  item->textView->setText(tr(card["text"]));
  item->tableColor = colorOfCard(card);
  loadPicture(card["image"], *item->imageView);
  return item;
}

// A pile of cards. The words below it have their own size when it stands in the middle of the stack.
Ref<View> QuilloraCommunicationFolder::visual() {
  auto cover = make<QuilloraPassthroughView>(QRectF({}, CoverView::kSize));
  const auto fakePage = makePicture(kCoverPicture), picture = makePicture(kCoverPicture);
  fakePage->setTransform(QTransform().rotate(2));
  picture->setTransform(QTransform().rotate(-1));
  loadPicture(table_.cover["image"], *picture);

  auto words = make<View>(QRectF(0, 0, kCardPicture.width(), kWordsHeight));
  const auto title = makeHeading(), text = makeText();
  title->setText(tr(table_.cover["title"]));
  text->setText(tr(table_.cover["text"]));
  words->addSubview(title);
  words->addSubview(text);
  const double scale = 1 / FolderStack::kCentred;
  words->setTransform(QTransform::fromScale(scale, scale));
  words->setCenter({cover->width() / 2, kCoverPicture.bottom() + (40 + kWordsHeight / 2) * scale});
  words->setAlpha(infoViewsVisible_ ? 1 : 0);
  infoViews_.removeIf([](const Weak<View>& view) { return !view; });
  infoViews_ << words;
  for (const Ref<View>& part : QList<Ref<View>>{fakePage, picture, words}) cover->addSubview(part);
  return cover;
}

void QuilloraCommunicationFolder::setInfoViewsVisible(bool visible, bool animated) {
  infoViewsVisible_ = visible;
  ::animate({.seconds = animated ? kFadeSeconds : 0, .touches = true}, [&] {
    for (const Weak<View>& words : infoViews_)
      if (words) words->setAlpha(visible ? 1 : 0);
  });
}
