#include "ui/preferences/panel/maker_links.h"

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "services/desktop/desktop.h"
#include "services/network/addresses.h"
#include "services/settings.h"

namespace {

void sayThatMailIsMissing() {
  make<QuilloraAlertView>(tr("Email"), tr("Configure your Email account in the Settings App."))
      ->button(tr("OK"))
      .show();
}

void compose(const Mail& mail) {
  if (!desktop().canSendMail()) return sayThatMailIsMissing();
  desktop().composeMail(mail, [](std::optional<Error> error) {
    if (error) sayThatMailIsMissing();
  });
}

}  // namespace

void ourWebsite() { openPage(settings().address("maker/site")); }
void facebook() { openPage(settings().address("maker/facebook")); }
void instagram() { openPage(settings().address("maker/instagram")); }
void whatsNew() { openPage(makerPage("/quillora/whatsnew/")); }
void toolsInfo() { openPage(makerPage("/quillora/tools.html")); }
void rateThisApp() { openPage(reviewPage()); }

QUrl localizedURLToCommunity() {
  static const QMap<QString, QString> siteCodes{{"tr", "tk"}, {"zh-Hans", "zh_CN"}, {"zh-Hant", "zh_TW"}};
  const QString language = app().device.languages.value(0);
  return addressBelow(settings().address("maker/site"), "/quillora/hallOfFame.php",
                      {{"appID", "2"}, {"lang", siteCodes.value(language, language)}});
}

QUrl storePage() { return storePageOfApp(settings().text("store/app_id")); }

QUrl reviewPage() {
  QUrl page = storePage();
  if (!page.isEmpty()) page.setQuery("action=write-review");
  return page;
}

void openURLOf(const QString& identifier) {
  if (QStringList{"faq", "terms", "policy"}.contains(identifier))
    openPage(settings().address("maker/" + identifier));
  else
    qWarning("type not supported to open URL");
}

void sendMailToSupport() {
  if (!settings().isSet("maker/support")) return;
  QUrl address;
  address.setScheme("mailto");
  address.setPath(settings().text("maker/support"));
  const QString subject = appName(app().bundle) + " - " + versionNumber(app().bundle);
  address.setQuery("subject=" + QUrl::toPercentEncoding(subject) + "&body=");
  if (!desktop().openAddress(address)) sayThatMailIsMissing();
}

void writeUs() {
  compose(
      {.to = settings().text("maker/contact"), .subject = appName(app().bundle) + ' ' + versionNumber(app().bundle)});
}

void tellAFriend() {
  const QString body = QString("You should take a look at Quillora, the best drawing app for %1\n%2")
                           .arg(app().device.isPhone() ? "iPhone!" : "iPad!", storePage().toString());
  const QString scratch = app().files.scratch(), picture = scratch + "/Quillora.png";
  app().files.lend(scratch);
  const bool hasPicture = app().files.copy(app().bundle.path("splash", "png"), picture);
  compose({.subject = "Quillora", .body = body, .attachments = hasPicture ? QStringList{picture} : QStringList()});
}
