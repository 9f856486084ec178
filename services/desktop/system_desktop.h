#pragma once
// The desktop on which the application runs.

#include "services/desktop/desktop.h"

class QFileDialog;
class QProcess;
class QTranslator;

class SystemDesktop : public Desktop {
 public:
  SystemDesktop();
  ~SystemDesktop() override;

  bool openFile(const QString& path) override;
  bool canOpenScheme(const QString& scheme) const override;
  void choose(const FileQuestion& question, Chosen chosen) override;  // while one dialog is open, another is cancelled
  void copyImage(const QImage& image) override;
  void copyFiles(const QStringList& paths) override;
  void copyText(const QString& text) override;
  QImage clipboardImage() const override;
  QString clipboardText() const override;
  bool canSendMail() const override;
  void composeMail(const Mail& mail, Done done) override;
  QString picturesFolder() const override;
  void setIdleTimerDisabled(bool disabled) override;

 private:
  bool launch(const QUrl& address) override;
  void answer(const QString& path);

  std::unique_ptr<QTranslator> wordsOfDialog_;
  std::unique_ptr<QFileDialog> dialog_;
  Chosen chosen_;  // while the dialog is open
  QString lastFolder_;
  std::unique_ptr<QProcess> inhibitor_;
};
