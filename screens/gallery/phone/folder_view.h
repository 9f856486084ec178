#pragma once
// A folder as a book: a row of the phone's folder list, and the cover that hangs over its drawings. It shows what the
// store says, and hands its delegate a new title or colour.

#include "document/store/store_covers.h"
#include "kit/controls/fields.h"
#include "screens/gallery/folders/stack_slots.h"
#include "ui/common/button.h"
#include "ui/tools/colors/color_picker.h"

class QuilloraIPhoneFolderView;

struct QuilloraIPhoneFolderViewDelegate {
  virtual ~QuilloraIPhoneFolderViewDelegate() = default;
  virtual void folderViewDidChangeColor(QuilloraIPhoneFolderView&, const QColor&) {}
  virtual void folderViewWillChangeTitle(QuilloraIPhoneFolderView&, const QString& /*title*/) {}
  virtual void folderViewDidChangeTitle(QuilloraIPhoneFolderView&, const QString& /*title*/) {}
};

class QuilloraIPhoneFolderView : public Control,
                                 public QuilloraColorPickerViewControllerDelegate,
                                 public TextFieldDelegate {
 public:
  explicit QuilloraIPhoneFolderView(Ref<QuilloraFileManager> store);
  ~QuilloraIPhoneFolderView() override;
  Delegate<QuilloraIPhoneFolderViewDelegate> delegate;

  void showFolder(int folder);  // sets all of the following
  QColor color() const;         // of its cloth's middle
  void setColor(const QColor& color);
  QString title() const { return titleTextField_->text(); }
  void setTitle(const QString& title) { titleTextField_->setText(title); }
  QString owner() const { return owner_; }
  void setOwner(const QString& owner, bool isThisDevice);
  const StackSlot& place() const { return place_; }
  std::optional<int> folder() const;  // none: it is gone, or has been renamed

  // What an ordinary folder offers
  struct Offers {
    bool title = false, color = false;
  };
  void setOffers(Offers offers);
  void setListed(bool listed);  // with its cloud and help buttons; they fade inside animate()

  bool isEditing() const { return titleTextField_->isEditing() || colorPicker_; }
  void endEditing();  // what was mixed or typed by then is kept
  const View& titleTextField() const { return *titleTextField_; }

  bool pointInside(QPointF point) const override;

 private:
  class Book;
  Ref<DrawingPimmButton> addButton(View& to, const char* name, QPointF center, std::function<void()> action);
  void addLabel();
  void showOrdinaryFolder(int folder);
  void showSpecialFolder(FolderKind kind);
  void showButtons(bool patterned);
  void edit();
  void help();
  void stateChanged() override;

  void colorPickerUpdatedWithColor(QuilloraColorPickerViewController&, const QColor& color, bool) override;
  void colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor& color) override;
  void colorPickerWillDismiss(QuilloraColorPickerViewController&) override;
  void textFieldDidBeginEditing(TextField& field) override;
  void textFieldDidEndEditing(TextField& field) override;
  void textFieldWillCancel(TextField& field) override;

  const Ref<QuilloraFileManager> store_;
  StackSlot place_;
  QString owner_;
  FolderCover::Cloud cloud_ = FolderCover::Cloud::Off;
  Ref<Book> book_;
  Ref<View> shade_, ordinaryView_, listedView_;
  Ref<TextField> titleTextField_;
  Ref<Control> titleCover_;  // a tap on it begins the editing; a finger that scrolls or swipes from there doesn't
  Ref<Label> ownerLabel_, specialFolderLabel_;
  Ref<DrawingPimmButton> editButton_, helpButton_, iCloudButton_;
  Ref<QuilloraColorPickerViewController> colorPicker_;
  std::optional<QColor> mixedColor_;  // there, and not accepted yet
};
