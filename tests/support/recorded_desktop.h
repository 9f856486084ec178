#pragma once
// The desktop of a Stage: it notes what was asked of it, and answers as the test has said.

#include "services/desktop/desktop.h"
#include "services/loop.h"

class RecordedDesktop : public Desktop {
 public:
  // Answers the file dialog that is open, else the next one. An empty path cancels it.
  void pick(const QString& path) {
    picks_.append(path);
    answer();
  }
  bool isChoosing() const { return !open_.isEmpty(); }

  QList<QUrl> opened;
  QList<FileQuestion> questions;
  QList<Mail> mails;
  QImage copiedImage;  // the clipboard
  QString copiedText;
  bool hasBrowser = true, hasMailProgram = true;
  bool idleTimerDisabled = false;
  QStringList schemes;  // of the programs that are installed

  bool canOpenScheme(const QString& scheme) const override { return schemes.contains(scheme); }
  void choose(const FileQuestion& question, Chosen chosen) override {
    questions.append(question);
    open_.append(std::move(chosen));
    answer();
  }
  void copyImage(const QImage& image) override { copiedImage = image, copiedText.clear(); }
  void copyText(const QString& text) override { copiedText = text, copiedImage = {}; }
  QImage clipboardImage() const override { return copiedImage; }
  QString clipboardText() const override { return copiedText; }
  void setIdleTimerDisabled(bool disabled) override { idleTimerDisabled = disabled; }
  bool canSendMail() const override { return hasMailProgram; }
  void composeMail(const Mail& mail, Done done) override {
    if (!hasMailProgram) return Desktop::composeMail(mail, std::move(done));
    mails.append(mail);
    loop().post([done = std::move(done)] { done({}); });
  }

 private:
  bool launch(const QUrl& address) override {
    if (hasBrowser) opened.append(address);
    return hasBrowser;
  }
  void answer() {
    if (open_.isEmpty() || picks_.isEmpty()) return;
    loop().post([chosen = open_.takeFirst(), path = picks_.takeFirst()] { chosen(path); });
  }

  QList<Chosen> open_;
  QStringList picks_;
};
