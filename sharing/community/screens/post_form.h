#pragma once
// The form before a post: who drew it, what it is called, and the licence. Its values are kept in the user defaults.

#include "kit/controls/fields.h"
#include "kit/controls/widgets.h"
#include "sharing/community/screens/community_look.h"

class QuilloraSharingCommunityViewControler;

struct QuilloraSharingCommunityViewControlerDelegate {
  virtual ~QuilloraSharingCommunityViewControlerDelegate() = default;
  // Either way the delegate hides the form.
  virtual void sharingCommunityCancelledByUser(QuilloraSharingCommunityViewControler&) {}
  virtual void sharingCommunityAcceptedByUser(QuilloraSharingCommunityViewControler&) {}
};

class QuilloraSharingCommunityViewControler : public CommunityCard, public TextFieldDelegate {
 public:
  static constexpr const char *kAuthorKey = "QuilloraContestAuthor", *kTitleKey = "QuilloraContestTitle",
                              *kEmailKey = "QuilloraContestEmail";
  explicit QuilloraSharingCommunityViewControler(QImage previewImage) : previewImage_(std::move(previewImage)) {}
  Delegate<QuilloraSharingCommunityViewControlerDelegate> delegate;

  void ok() override;
  void cancel() override;
  void showMoreInformation() { showLicense(true); }
  void closeMoreInformation() { showLicense(false); }
  void goToCreativeCommons();
  void escapePressed() override { showsLicense_ ? closeMoreInformation() : cancel(); }
  void returnPressed() override { showsLicense_ ? closeMoreInformation() : ok(); }
  void loadView() override;

  void textFieldDidEndEditing(TextField& field) override;
  bool textFieldShouldChangeCharactersInRange(TextField& field, int start, int length, const QString& text) override;

 private:
  void addPreview(QRectF frame);
  void addField(const char* key, const QString& placeholder, double y);
  void addLicenseRow(double y);
  void addLicenseCard();
  void showLicense(bool shown);
  void placeCards();
  void endEditing();

  QImage previewImage_;
  std::map<QString, Ref<TextField>> fields_;  // by their keys
  Ref<Switch> licenseSwitch_;
  Ref<View> sharingLicenseView_;
  bool showsLicense_ = false;
};
