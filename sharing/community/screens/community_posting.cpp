#include "sharing/community/screens/community_posting.h"

#include <QRegularExpression>

#include "document/drawing/quillora_document.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/dialogs/posted_badge.h"
#include "sharing/dialogs/preparing.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/dialogs/sending.h"

using Form = QuilloraSharingCommunityViewControler;

namespace {
constexpr const char *kDateKey = "QuilloraCommunityActivityDate", *kCountKey = "QuilloraCommunityActivityCount";
constexpr int kFreePosts = 5;
constexpr int kSecondsBetweenPosts = 12 * 3600;

// Earlier versions asked for a web page in the same field.
QString withoutScheme(const QString& email) {
  for (const QLatin1String scheme : {QLatin1String("https://"), QLatin1String("http://")})
    if (email.startsWith(scheme)) return email.sliced(scheme.size());
  return email;
}
}  // namespace

CommunityPosting& CommunityPosting::shared() { return app().shared<CommunityPosting>(); }

bool CommunityPosting::emailIsValid(const QString& text) {
  static const QRegularExpression address("^.+@([A-Za-z0-9-]+\\.)+[A-Za-z]{2}[A-Za-z]*$");
  return address.match(text).hasMatch();
}

QString CommunityPosting::whyNotNow() const {
  if (holdsApplication()) return tr("Sending your drawing...");  // the one before
  if (sharing_) return tr("An error occured while posting. Please try later...");
  const Defaults& defaults = app().defaults;
  const QDateTime last = defaults.value(kDateKey).toDateTime(), now = QDateTime::currentDateTime();
  const bool may = defaults.integerForKey(kCountKey) < kFreePosts || !last.isValid() ||
                   last.secsTo(now) >= kSecondsBetweenPosts || last > now ||  // a clock that was wrong locks nobody out
                   (defaults.integerForKey(community::kUserFlagsKey) & QuilloraCommunityUserFlagPro);
  return may ? QString() : tr("You are limited to one post per day, choose it wisely!");
}

bool CommunityPosting::shareOnQuillorad(const QImage& image, const QString& package, Done done) {
  const QString reason = whyNotNow();
  if (!reason.isEmpty()) community::tell(tr("Post to Community"), reason);
  if (!reason.isEmpty() || (RecordDatabase::shared().needsNetwork() && !networkIsReachable())) {
    if (done) done(false);
    return false;
  }
  sharing_ = true;
  image_ = image;
  package_ = package;
  warning_.clear();
  done_ = std::move(done);
  auto form = make<Form>(image);
  form->delegate = this;
  form->displayAnimated();
  // While the form is filled in: who can't join hears it now, and a badge goes by the counts before the post.
  RecordDatabase::shared().fetchUserRecordID(nullptr, [](const QString&, const Failure& failure) {
    const auto join = [] { QuilloraCommunityFolder::getCommunityFolder().setUserRecordID(); };
    if (mayNeedPassword(failure)) return community::askForPassword(join, failure);
    if (!failure) return join();
    if (keepsUsOut(failure)) community::tellFailure(failure);
  });
  return true;
}

void CommunityPosting::sharingCommunityCancelledByUser(Form& form) {
  form.hideAnimatedWithCompletion();
  end(false);
}

void CommunityPosting::sharingCommunityAcceptedByUser(Form& form) {
  if (RecordDatabase::shared().isServer() && !emailIsValid(app().defaults.stringForKey(Form::kEmailKey)))
    return community::tell(tr("Invalid email"), tr("Please provide a valid email address."));
  form.hideAnimatedWithCompletion([this] { doShareOnQuillorad(); });
}

void CommunityPosting::doShareOnQuillorad() {
  backgroundTask_ = app().beginBackgroundTask();
  sending_ = make<QuilloraAlertView>(tr("Post to Community"), tr("Sending your drawing..."));
  sending_->button(tr("OK")).show();
  const auto onCanvas = QuilloraDocument::currentDocument();
  CloudkitSharing::setFilename(package_.isEmpty() && onCanvas ? onCanvas->fileURL() : package_);
  poster_ = make<CloudkitSharing>();
  poster_->delegate = this;
  const Defaults& defaults = app().defaults;
  poster_->shareImageOnCloudkit(image_, package_, withoutScheme(defaults.stringForKey(Form::kEmailKey)),
                                defaults.stringForKey(Form::kAuthorKey), defaults.stringForKey(Form::kTitleKey));
}

void CommunityPosting::cloudkitSharingDidFail(CloudkitSharing&, const QString& message) {
  tellNotSent(tr("Post to Community"),
              message.isEmpty() ? tr("Unable to send your drawing.\nPlease try later...\n") : message);
  end(false);
}

void CommunityPosting::cloudkitSharingDidSucceed(CloudkitSharing&, int) {
  app().defaults.set(kDateKey, QDateTime::currentDateTime());
  app().defaults.set(kCountKey, app().defaults.integerForKey(kCountKey) + 1);
  const QString warning = warning_;
  end(true);
  if (warning.isEmpty()) return warnUserAboutSharingWithType(QuilloraSharingPostedType::Community);
  afterStroke([warning] { community::tell(tr("Post to Community"), warning); });  // no promise, and no badge
}

void CommunityPosting::letApplicationEnd() {
  if (backgroundTask_) app().endBackgroundTask(*std::exchange(backgroundTask_, {}));
}

void CommunityPosting::end(bool posted) {
  if (sending_) std::exchange(sending_, nullptr)->dismiss();
  letApplicationEnd();
  poster_ = nullptr;
  image_ = {};
  sharing_ = false;
  if (done_) std::exchange(done_, nullptr)(posted);
}
