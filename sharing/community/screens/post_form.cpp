#include "sharing/community/screens/post_form.h"

#include "kit/animate.h"
#include "services/app.h"
#include "services/cloud/record_database.h"
#include "services/desktop/desktop.h"
#include "services/logical_screen.h"
#include "services/settings.h"

using community::addLabel;
using Form = QuilloraSharingCommunityViewControler;

namespace {
constexpr const char* kLicenseKey = "QuilloraSharingCommunityViewControlerLicenceSwitchValue";
constexpr int kLongestText = 37;
constexpr double kRow = 52;
}  // namespace

void Form::loadView() {
  const bool phone = app().device.isPhone(), hasModerators = RecordDatabase::shared().isServer();
  const double width = phone ? 304 : 400, picture = phone ? 184 : 276, fields = 72 + picture;
  const double end = fields + (hasModerators ? 3 : 2) * kRow;
  loadCard({width, end + 88}, tr("Post to Community"), tr("OK"));
  addPreview({16, 56, width - 32, picture});
  addField(kAuthorKey, tr("Your name"), fields);
  addField(kTitleKey, tr("Title of the drawing"), fields + kRow);
  if (hasModerators) addField(kEmailKey, tr("E-mail"), fields + 2 * kRow);
  addLabel(*card_,
           hasModerators ? tr("Moderators can see your e-mail address.") : tr("This community is on this device only"),
           {28, end - 4, width - 44, 17}, {.font = systemFont(13), .color = colorNamed("quiet"), .minimumScale = 0.7});
  addLicenseRow(end + 20);
  addLicenseCard();
}

void Form::addPreview(QRectF frame) {
  auto well = make<View>(frame);
  well->setBackgroundColor(colorNamed("r_background"));
  well->setCornerRadius(8);
  card_->addSubview(well);
  if (previewImage_.isNull()) return;
  auto imageView = make<ImageView>(fitted(previewImage_.size(), frame.adjusted(12, 12, -12, -12), Fill::AspectFit));
  dressPicture(*imageView, 5);
  imageView->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  imageView->setImage(previewImage_);
  card_->addSubview(imageView);
}

void Form::addField(const char* key, const QString& placeholder, double y) {
  auto field = make<TextField>(QRectF(16, y, card_->width() - 32, 44));
  field->setPlaceholder(placeholder);
  field->setText(app().defaults.stringForKey(key));
  field->delegate = this;
  card_->addSubview(field);
  fields_[key] = field;
}

void Form::addLicenseRow(double y) {
  const double width = card_->width() - 92;
  addLabel(*card_, tr("I accept the licence"), {16, y + 10, width, 20}, {.minimumScale = 0.7});
  StyledText more;
  more.runs = {{"CC BY-NC-SA 4.0 · ", {}, colorNamed("quiet")}, {.text = tr("More information"), .underline = true}};
  auto moreButton = makeTextButton({}, {16, y + 20, width, 40}, Qt::AlignLeft);
  moreButton->titleLabel().setFont(systemFont(13));
  moreButton->setTitle(more);
  moreButton->setName("More information");
  moreButton->on(Control::UpInside, this, "more", &Form::showMoreInformation);
  card_->addSubview(moreButton);

  licenseSwitch_ = make<Switch>(QPointF(card_->width() - 68, y + 13));
  licenseSwitch_->setName("I accept the licence");
  licenseSwitch_->setOn(app().defaults.boolForKey(kLicenseKey));
  licenseSwitch_->on(Control::ValueChanged, this, "keep",
                     [this] { app().defaults.set(kLicenseKey, licenseSwitch_->on()); });
  card_->addSubview(licenseSwitch_);
}

void Form::addLicenseCard() {
  const double width = std::min(320., card_->width()), inner = width - 32;
  const bool canRead = settings().isSet("community/licence_host");
  sharingLicenseView_ = addCard({width, canRead ? 340. : 288.});
  View& card = *sharingLicenseView_;
  placeCards();
  logicalScreen().changed.connect(this, "size", [this] { placeCards(); });
  card.addSubview(makeTitle(tr("Licence"), {16, 0, inner, 52}));
  auto close = makeIconButton("bt.cancel", {width - 50, 1, 50, 50});
  close->setName("Close");
  close->on(Control::UpInside, this, "close", &Form::closeMoreInformation);
  card.addSubview(close);
  addLabel(card, tr("Drawings in the community are published under CC BY-NC-SA 4.0."), {16, 48, inner, 48},
           {.lines = 2, .minimumScale = 0.7});

  const std::pair<QString, QString> terms[] = {{tr("Attribution"), tr("Whoever shares or reworks it names you")},
                                               {tr("Non-commercial"), tr("Nobody may use it to earn money")},
                                               {tr("Share alike"), tr("What is made from it has the same licence")}};
  double y = 108;
  for (const auto& [term, meaning] : terms) {
    card.addSubview(makeHairline({16, y, inner, 1}));
    addLabel(card, term, {16, y + 12, inner, 20}, {.font = systemFont(15, 600)});
    addLabel(card, meaning, {16, y + 32, inner, 17},
             {.font = systemFont(13), .color = colorNamed("quiet"), .minimumScale = 0.7});
    y += 60;
  }
  if (!canRead) return;
  card.addSubview(makeHairline({0, y, width, 1}));
  auto read = makeTextButton(tr("Read the licence"), {0, y + 1, width, 50}, Qt::AlignCenter);
  read->titleLabel().setFont(systemFont(17));
  read->on(Control::UpInside, this, "goToCreativeCommons", &Form::goToCreativeCommons);
  card.addSubview(read);
}

void Form::goToCreativeCommons() {
  if (!desktop().openAddress(settings().address("community/licence_host").resolved(QUrl("/licenses/by-nc-sa/4.0/"))))
    community::tell(tr("Error"), tr("The browser could not be opened."));
}

void Form::showLicense(bool shown) {
  showsLicense_ = shown;
  endEditing();
  animate({}, [&] { placeCards(); });
}

// The licence lies below the form; one of them is on the screen.
void Form::placeCards() {
  const QPointF middle = view().bounds().center(), screen(0, view().height());
  card_->setCenter(showsLicense_ ? middle - screen : middle);
  sharingLicenseView_->setCenter(showsLicense_ ? middle : middle + screen);
}

void Form::endEditing() {
  for (auto& [key, field] : fields_) {
    field->resignFirstResponder();
    textFieldDidEndEditing(*field);
  }
}

void Form::ok() {
  if (isLeaving()) return;
  endEditing();
  if (!licenseSwitch_->on()) return community::tell(tr("License"), tr("Please accept the licensing conditions."));
  delegate->sharingCommunityAcceptedByUser(*this);
}

void Form::cancel() {
  if (isLeaving()) return;
  endEditing();
  delegate->sharingCommunityCancelledByUser(*this);
}

void Form::textFieldDidEndEditing(TextField& edited) {
  for (auto& [key, field] : fields_) {
    if (field.get() != &edited) continue;
    if (field->text().trimmed().isEmpty())
      app().defaults.remove(key);
    else
      app().defaults.set(key, field->text());
  }
}

bool Form::textFieldShouldChangeCharactersInRange(TextField& field, int, int length, const QString& text) {
  return field.text().size() - length + text.size() <= kLongestText;
}
