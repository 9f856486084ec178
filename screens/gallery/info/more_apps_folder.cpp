#include "screens/gallery/info/more_apps_folder.h"

#include "services/app.h"
#include "ui/help/decks/help_card.h"
#include "ui/help/maker_pages.h"
#include "ui/help/promotion/ad_card.h"
#include "ui/help/promotion/ad_manager.h"

QuilloraMoreAppsFolderItem::QuilloraMoreAppsFolderItem(const AdMorvaneAppAds& app)
    : flagView(make<ImageView>(flagOf(app))),
      getButton(makeOutlinedButton(&app == &AdManager::androidApp() ? tr("More info") : app.price(), 4)),
      app_(app) {
  tableColor = QColor(88, 93, 95);
  imageView->setImage(app.inAppImage());
  imageView->addSubview(flagView);
  titleLabel->setText(app.appTitle);
  textView->setText(app.appDescription);
  textView->setNumberOfLines(3);
  for (const Ref<Label>& label : {titleLabel, textView}) label->setTextColor(Qt::white);

  getButton->setBackgroundColor(Qt::white);
  getButton->setCenter({words->width() / 2, words->height() - getButton->height()});
  words->addSubview(getButton);
  const auto picture = make<Button>(buttonsView->bounds());
  buttonsView->addSubview(picture);
  for (const Ref<Button>& button : {getButton, picture})
    button->on(Control::UpInside, this, "buy", &QuilloraMoreAppsFolderItem::buy);
}

void QuilloraMoreAppsFolderItem::buy() {
  loop().after(app_.isSoldOnTheSite() ? 1 : 0, this, "buy", [this] { openPage(app_.page()); });
}

QuilloraMoreAppsFolder::QuilloraMoreAppsFolder(const QVariantMap& dictionary)
    : QuilloraCommunicationFolder(dictionary) {
  const bool hasCampaign = AdManager::androidApp().isAppCampaignActive();
  table_.cover["image"] = hasCampaign ? "Cover_MoreApps_folder_Android" : "Cover_MoreApps_folder";
}

int QuilloraMoreAppsFolder::numberOfDrawings() { return int(AdManager::sharedManager().appsToDisplayOnCards().size()); }

Ref<QuilloraCommunicationFolderItem> QuilloraMoreAppsFolder::itemForDrawingAtIndex(int index) {
  return make<QuilloraMoreAppsFolderItem>(*AdManager::sharedManager().appsToDisplayOnCards().at(index));
}
