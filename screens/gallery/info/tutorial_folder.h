#pragma once
// The information folder whose cards are movies. Some ship, named by their cards' "movie"; others are records of the
// record database, which are downloaded when they are first played and kept. A record without a card gets one.

#include "screens/gallery/info/communication_folder.h"
#include "services/cloud/record.h"

class QuilloraTutorialFolder;

struct QuilloraTutorialFolderDelegate {
  virtual ~QuilloraTutorialFolderDelegate() = default;
  virtual void tutorialFolderDidRequestPlaying(QuilloraTutorialFolder&, const QString& /*file*/, int /*card*/) {}
  virtual void tutorialFolderDidChangeCard(QuilloraTutorialFolder&, int /*card*/) {}  // or add it, as the last one
};

class QuilloraTutorialFolder : public QuilloraCommunicationFolder {
 public:
  explicit QuilloraTutorialFolder(const QVariantMap& dictionary);  // asks the database
  Delegate<QuilloraTutorialFolderDelegate> delegate;

  Ref<QuilloraCommunicationFolderItem> itemForDrawingAtIndex(int index) override;  // with a play button
  void setInfoViewsVisible(bool visible, bool animated) override;  // asks again if the database didn't answer

  void DownloadTutorials();
  QString getURLFromFileName(const QString& name) const;  // where it ships, else where it is kept
  bool isVideoReadyForRecord(const QString& name) const;
  QString getImagePath(const QString& name) const;
  QString getInfosForIndex(int card) const;  // the name of its movie: a record's, or one that ships

 private:
  void UpdateDictionnary(const Record& record);
  int addCard(const QString& title, const QString& name);  // where it is
  void fetchPreview(const Record& record, int card);
  void play(int index, Button& button);
  void DownloadRecord(const QString& name, std::function<void(bool)> done);

  QVariantMap tutorialsInfos_;  // a card's key: the name of its record
  QSet<QString> downloading_;
  bool unanswered_ = false;
};
