#pragma once
// An information folder: no drawings, but a cover and cards that tell something. They come from the table and the
// pictures in assets/communication/KEY.

#include "document/store/quillora_folder.h"
#include "kit/controls/control.h"
#include "screens/gallery/info/card_table.h"

// One card: its picture, and below it the words. Words and buttons show while it is the one in the middle.
class QuilloraCommunicationFolderItem : public View {
 public:
  static constexpr double kWidth = 512, kHeight = 768;
  QuilloraCommunicationFolderItem();
  void setInTheMiddle(bool inTheMiddle);  // it fades inside animate()

  const Ref<ImageView> imageView;
  const Ref<View> buttonsView;  // over the picture
  const Ref<View> words;        // the three below, and whatever a folder adds
  const Ref<Label> titleLabel, textView;
  const Ref<Button> bottomButton;  // leads to the maker's other application; hidden until a folder needs it
  QColor tableColor;               // behind all cards while this one is shown
};

class QuilloraCommunicationFolder : public QuilloraFolder {
 public:
  explicit QuilloraCommunicationFolder(const QVariantMap& dictionary);  // with its "key"

  static void openAppStore();       // the page of the maker's other application
  static void animate(View& view);  // answers a tap

  QString key() const { return key_; }
  QString getImageDirectory() const;
  QVariantMap descriptor() const override { return {}; }
  int numberOfDrawings() override { return int(table_.cards.size()); }
  // A card keeps its item; each call brings that in line with the table.
  virtual Ref<QuilloraCommunicationFolderItem> itemForDrawingAtIndex(int index);

  Ref<View> visual() override;
  QString backgroundImageName() const override;
  void setInfoViewsVisible(bool visible, bool animated) override;  // the words under the cover

 protected:
  CardTable table_;

 private:
  void loadPicture(const QString& name, ImageView& into) const;
  const QString key_;
  QList<Ref<QuilloraCommunicationFolderItem>> drawingItemsBase_;  // made when they are first asked for
  QList<Weak<View>> infoViews_;                                   // of the covers that are still there
  bool infoViewsVisible_ = false;
};
