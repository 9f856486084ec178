#pragma once
// What the user's desktop does for us: browser, file dialogs, clipboard, mail. Every completion runs exactly once, on
// the main thread, in a later turn of the loop. This base class is a desktop that can do none of it.

#include <QImage>
#include <QStringList>
#include <QUrl>
#include <optional>

#include "services/base.h"

struct FileType {
  QString name;          // "PNG pictures"
  QStringList patterns;  // "*.png"; none: all files
};

FileType pictureFiles();  // all kinds that can be read

struct FileQuestion {
  enum Kind { Open, Save, Folder };
  Kind kind = Open;
  QString title;
  FileType type;               // what is offered
  FileType otherType;          // what the file can be saved as instead; its ending tells which it has become
  QString folder;              // where to begin; empty: where the user was last
  QString name;                // proposed, when saving
  bool takesPackages = false;  // a drawing's directory is chosen like a file
};

struct Mail {
  QString to, subject, body;  // plain text
  QStringList attachments;    // paths of files that stay until the mail program has read them
};

class Desktop {
 public:
  using Chosen = std::function<void(const QString& path)>;  // empty: the user cancelled
  using Done = std::function<void(std::optional<Error>)>;
  virtual ~Desktop() = default;

  // Only http, https and mailto: addresses come from records and catalogues, too.
  [[nodiscard]] bool openAddress(const QUrl& address);
  // One that we wrote, in another program. False: there is none for this kind.
  [[nodiscard]] virtual bool openFile(const QString& path) { return launch(QUrl::fromLocalFile(path)); }
  virtual bool canOpenScheme(const QString& scheme) const { return false; }  // some program answers to "SCHEME://"

  virtual void choose(const FileQuestion& question, Chosen chosen);
  void chooseFile(const QString& title, const FileType& type, Chosen chosen);
  void choosePicture(Chosen chosen);  // begins in the photo library
  void chooseFolder(const QString& title, Chosen chosen);
  // Begins where the last one ended, or in the photo library. The user has agreed to replace a file that is there;
  // a directory may be there, too.
  void choosePlaceToSave(const QString& name, Chosen chosen);

  virtual void copyImage(const QImage& image) {}
  virtual void copyFiles(const QStringList& paths) {}
  virtual void copyText(const QString& text) {}
  virtual QImage clipboardImage() const { return {}; }
  virtual QString clipboardText() const { return {}; }

  // No error means that the user's mail program has the draft. Whether it is ever sent, nobody tells us.
  virtual bool canSendMail() const { return false; }
  virtual void composeMail(const Mail& mail, Done done);

  virtual QString picturesFolder() const;  // the user's; see photo_library.h

  virtual void setIdleTimerDisabled(bool disabled) {}  // the screen stays on, for work that the user waits for

 protected:
  virtual bool launch(const QUrl& address) { return false; }
  static Error noMailProgram();
};

Desktop& desktop();  // of the current app

bool isPackageName(const QString& path);  // a directory that users take for a file
QString freePlace(const QString& wish);   // that path, or the same with a number
