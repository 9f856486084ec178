#include "sharing/dialogs/preparing.h"

#include "kit/controls/alert.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/network/reachability.h"
#include "sharing/sheet/choice_menu.h"
#include "sharing/sheet/waiting.h"
#include "sharing/upload/sharers.h"
#include "ui/common/widgets/dialog.h"

namespace {

constexpr size_t kMostBlogsInAlert = 6;  // an alert can't scroll

// One line of text, kept under a key of the user defaults.
class WordsDialog : public QuilloraDialogViewController, public QuilloraDialogViewControllerDelegate {
 public:
  WordsDialog(const QString& network, const QString& text, const QString& placeholder, const char* key, Ready ready)
      : QuilloraDialogViewController(network, text, DialogStyle::Light, DialogAlignment::Left),
        key_(key),
        ready_(std::move(ready)) {
    delegate = this;
    contentOffset = {0, -12};
    addTextFieldWithText({}, placeholder, {}, 0);
    app().defaults.remove(key_);
  }

  void offerChoice(const QString& title, std::function<void(Ready)> choose) {  // before the words
    addButtonWithImage({}, title, 1);
    choose_ = std::move(choose);
  }

 private:
  using Dialog = QuilloraDialogViewController;
  void dialogDidSelect(Dialog&, qint64) override {
    if (ready_) hideAnimatedWithCompletion([this, ready = std::exchange(ready_, {})](Dialog&) { choose_(ready); });
  }
  void dialogDidEditTextField(Dialog&, qint64, const QString& text) override {
    if (text.trimmed().isEmpty())
      app().defaults.remove(key_);
    else
      app().defaults.set(key_, text);
  }
  void dialogAcceptedByUser(Dialog&) override { answer(true); }
  void dialogCancelledByUser(Dialog&) override { answer(false); }
  void answer(bool accepted) {
    if (ready_) hideAnimatedWithCompletion([accepted, ready = std::exchange(ready_, {})](Dialog&) { ready(accepted); });
  }

  const char* const key_;
  Ready ready_;
  std::function<void(Ready)> choose_;
};

Ready onlyIfReady(Ready ready, std::function<void(Ready)> next) {
  return [=](bool isReady) { isReady ? next(ready) : ready(false); };
}

void retrieveBlogs(Ready ready);

void displayTumblrDialog(Ready ready) {
  const QuilloraSharingTumblr& tumblr = sharers().tumblr;
  const bool hasChoice = tumblr.blogs().size() > 1;
  const QString blog = hasChoice ? app().defaults.stringForKey(kTumblrBlogKey).toHtmlEscaped() : QString();
  const auto dialog =
      make<WordsDialog>(tumblr.title(), blog, tr("Caption (Optional)"), kTumblrCaptionKey, std::move(ready));
  if (hasChoice) dialog->offerChoice(tr("Choose your blog"), retrieveBlogs);
  dialog->displayAnimatedAboveView(keyWindow()->root());
}

void displayFlickrDialog(Ready ready) {
  make<WordsDialog>(sharers().flickr.title(), QString(), tr("Title"), kFlickrTitleKey, std::move(ready))
      ->displayAnimatedAboveView(keyWindow()->root());
}

void chooseBlog(const QStringList& blogs, Ready ready) {
  const QString title = sharers().tumblr.title();
  const auto take = [ready](const QString& blog) {
    app().defaults.set(kTumblrBlogKey, blog);
    displayTumblrDialog(ready);
  };
  if (blogs.isEmpty()) {
    tellError(title, tr("Please create a blog first."));
    return ready(false);
  }
  if (blogs.size() == 1) return take(blogs[0]);
  std::vector<MenuChoice> choices;
  for (const QString& blog : blogs) choices.push_back({blog, [take, blog] { take(blog); }});
  const auto cancelled = [ready] { ready(false); };
  if (choices.size() > kMostBlogsInAlert) return showChoiceMenu(choices, {}, cancelled, tr("Choose your blog"));
  const auto question = make<QuilloraAlertView>(title, tr("Choose your blog"));
  for (const MenuChoice& choice : choices) question->button(choice.title, QuilloraAlertView::Normal, choice.action);
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton, cancelled);
  question->show();
}

void retrieveBlogs(Ready ready) {
  QuilloraSharingTumblr& tumblr = sharers().tumblr;
  tumblr.retrieveBlogs([ready, title = tumblr.title(), waiting = Waiting()](std::optional<QStringList> blogs) {
    waiting.end();
    if (blogs) return chooseBlog(*blogs, ready);
    tellError(title, tr("Connection to %1 failed\nPlease try again later.").arg(title));
    ready(false);
  });
}

void checkTumblrBlogs(Ready ready) {
  const QStringList blogs = sharers().tumblr.blogs();
  if (!app().defaults.stringForKey(kTumblrBlogKey).isEmpty()) return displayTumblrDialog(ready);
  if (blogs.isEmpty()) return retrieveBlogs(ready);
  chooseBlog(blogs, ready);
}

// A locked keyring asks the user first. Another drawing that they opened meanwhile would be shared instead.
void readCredentials(QuilloraSharing& sharer, Ready ready) {
  constexpr double kUnnoticed = 0.3;  // seconds; it is hardly ever locked
  const auto answer = [ready, isOver = std::make_shared<bool>()](bool hasRead) {
    if (!std::exchange(*isOver, true)) ready(hasRead);
  };
  const auto waiting = make<QuilloraAlertView>(sharer.title(), tr("Authenticating..."));
  waiting->button(tr("Cancel"), QuilloraAlertView::CancelButton, [answer] { answer(false); });
  loop().after(kUnnoticed, waiting.get(), "show", [waiting] { waiting->show(); });
  sharer.readCredentials([waiting, answer] {
    loop().cancel(waiting.get(), "show");
    waiting->dismiss();
    answer(true);
  });
}

// Once a launch, and in three launches at most.
void displayDropboxInfoIfNeeded(Ready ready) {
  struct Launch {
    bool hasConsidered = false;
  };
  constexpr const char* kCountKey = "QuilloraFileManagerSharingDropboxInfoCount";
  const qint64 count = app().defaults.integerForKey(kCountKey);
  if (std::exchange(app().shared<Launch>().hasConsidered, true) || count > 2) return ready(true);
  app().defaults.set(kCountKey, count + 1);
  const auto notice =
      make<QuilloraAlertView>(sharers().dropbox.title(), tr("Find your drawings in Dropbox/Applications/Quillora"));
  notice->button(tr("OK"), QuilloraAlertView::Normal, [ready] { ready(true); }).show();
}

}  // namespace

bool checkSetUp(const QuilloraSharing& sharer) {
  if (sharer.isSetUp()) return true;
  tellError(sharer.title(), tr("%1 isn't set up in Quillora's settings file.").arg(sharer.title()));
  return false;
}

bool checkMailProgram() {
  if (desktop().canSendMail()) return true;
  tellError(tr("Email"), tr("Configure your Email account in the Settings App."));
  return false;
}

bool networkIsReachable() {
  if (Reachability::isNetworkReachable()) return true;
  tellError(tr("Network"), tr("Network is not reachable!\nPlease try again later..."));
  return false;
}

void signIn(QuilloraSharing& sharer, Ready ready) {
  if (!checkSetUp(sharer) || !networkIsReachable()) return ready(false);
  const auto failed = [ready, &sharer](std::optional<Error> error) {
    if (!error) return ready(false);
    const bool asksAgain = &sharer == &sharers().cloudkit;  // a field was left empty
    const auto alert = make<QuilloraAlertView>(sharer.title(), QString::fromStdString(error->text));
    alert
        ->button(tr("OK"), QuilloraAlertView::Normal,
                 [=, &sharer] { asksAgain ? signIn(sharer, ready) : ready(false); })
        .show();
  };
  readCredentials(sharer, [&sharer, ready, failed](bool hasRead) {
    if (!hasRead || !sharer.authentIsNeeded()) return ready(hasRead);
    if (&sharer == &sharers().tumblr) resetTumblrInfos();  // it may be another account now
    sharer.authentWithSuccess([ready] { ready(true); }, failed);
  });
}

void prepareTumblr(Ready ready) { signIn(sharers().tumblr, onlyIfReady(ready, checkTumblrBlogs)); }

void prepareFlickr(Ready ready) { signIn(sharers().flickr, onlyIfReady(ready, displayFlickrDialog)); }

void prepareDropbox(Ready ready) {
  if (!checkSetUp(sharers().dropbox)) return ready(false);
  displayDropboxInfoIfNeeded(ready);
}

void resetTumblrInfos() {
  app().defaults.remove(kTumblrBlogKey);
  sharers().tumblr.logout();
}
