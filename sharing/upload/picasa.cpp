#include "sharing/upload/picasa.h"

#include "document/engine_images.h"
#include "document/package/png.h"
#include "kit/controls/alert.h"
#include "services/app.h"

namespace {

constexpr const char *kHost = "picasa/host",
                     *kUploadPath = "/data/upload/resumable/media/create-session/feed/api/user/default/albumid/default";
constexpr int kLongestSide = 1024, kForbidden = 403;

// A square keeps its size. Empty: it is no picture.
QByteArray scaledDown(const QByteArray& png) {
  const QImage image = QImage::fromData(png, "png");
  if (image.isNull()) return {};
  if (image.width() == image.height() || std::max(image.width(), image.height()) <= kLongestSide) return png;
  const QImage scaled = image.scaled(kLongestSide, kLongestSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
  return encodePng(scaled.size(), bytesOf(scaled));
}

}  // namespace

QuilloraSharingCloudkit::QuilloraSharingCloudkit()
    : QuilloraSharing({"Picasa", "CloudKit", {kHost}, {"login", "pass"}}) {}

void QuilloraSharingCloudkit::storeLogin(const QString& login, const QString& pass) {
  setAuthValue(login, "login");
  setAuthValue(pass, "pass");
}

void QuilloraSharingCloudkit::beginSignIn() {
  const auto question = make<QuilloraAlertView>(title(), tr("Please enter your CloudKit ID and password"));
  question->field(tr("Account name")).field(tr("Password"), true);
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton).button(tr("OK"));
  question->completion = [this](QuilloraAlertView& alert, int button) {
    if (button != 1) return warnOfAuthentFailureWithError({});
    const QString login = alert.fieldText(0), pass = alert.fieldText(1);
    if (login.isEmpty() || pass.isEmpty())
      return warnOfAuthentFailureWithError(Error{"SharingCloudkit", 1, wrongPassword().text});
    storeLogin(login, pass);
    warnOfAuthentSuccess();
  };
  question->show();
}

void QuilloraSharingCloudkit::uploadImage(const QByteArray& png, const QString& name, UploadDone done) {
  const auto scaled = std::make_shared<QByteArray>();
  loop().work(
      Priority::Low, [png, scaled] { *scaled = scaledDown(png); },
      [this, scaled, name, done] { scaled->isEmpty() ? done(uploadFailed()) : transfer(*scaled, name, done); });
}

void QuilloraSharingCloudkit::transfer(const QByteArray& png, const QString& name, UploadDone done) {
  const QByteArray account = QString(getAuthValueForKey("login") + ':' + getAuthValueForKey("pass")).toUtf8();
  const HttpHeaders headers{{"Authorization", "Basic " + account.toBase64()},
                            {"Content-Type", "image/png"},
                            {"Slug", QUrl::toPercentEncoding(name)}};
  send({addressAt(kHost, kUploadPath), "POST", headers, png, kPictureTimeout}, [this, done](const HttpReply& reply) {
    if (reply.status == kForbidden) logout();  // a wrong password is asked for again
    done(!reply.ok() && authentIsNeeded() ? wrongPassword() : failureOf(reply));
  });
}
