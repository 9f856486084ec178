#pragma once
// A moderator's switches for one drawing.

#include "kit/controls/widgets.h"
#include "sharing/community/screens/record_controls.h"

class QuilloraCommunityAdminOptions : public View {
 public:
  enum class Type { Newest, Single, Reported, Popular, Inspiring };  // where it sits
  static std::optional<Type> typeFor(QuilloraCommunityQueryType listing);

  // `rotated`: the drawing's pictures and shape are new.
  QuilloraCommunityAdminOptions(QRectF frame, Type type, std::function<void()> rotated);
  void setRecord(const Record& post);
  void layoutSubviews() override;

 private:
  using Toggle = QuilloraCommunityRecordKeyButton;
  using Action = void (QuilloraCommunityAdminOptions::*)(Toggle& sender);
  struct Side {
    const char* title;
    Action action;
  };
  Ref<Toggle> makeToggle(const QString& key, Side off, Side on);
  Ref<Toggle> makeText(const QString& key);
  Ref<Toggle> getParentButton() { return makeText("parentDrawing"); }
  Ref<Toggle> getImportButton() { return makeText("importPhoto"); }
  Ref<Toggle> getFeatureButton();
  Ref<Toggle> getInspiringButton();
  Ref<Toggle> getHiddenButton();
  Ref<Toggle> getReportButton();
  Ref<Toggle> getBanPoster();
  Ref<Toggle> getBanReporter();
  Ref<View> makeCommand(const QString& icon, const QString& name, void (QuilloraCommunityAdminOptions::*action)());

  void OnFeature(Toggle&);
  void OnUnFeature(Toggle&) { changeInTurn("featured", 0); }
  void OnInspiring(Toggle&) { changeInTurn("inspiring", 1); }
  void OnUnInspiring(Toggle&) { changeInTurn("inspiring", 0); }
  void OnHide(Toggle&) { change("hidden", 1); }
  void OnUnHide(Toggle&) { change("hidden", 0); }
  void OnReport(Toggle&) { change("reported", 1); }
  void OnUnReport(Toggle&) { change("reported", 0); }
  void OnBanPoster(Toggle& sender);
  void OnUnBanPoster(Toggle& sender);
  void OnBanReporter(Toggle& sender);
  void OnUnBanReporter(Toggle& sender);
  void OnRotate() { rotateImage(true); }
  void OnCounterRotate() { rotateImage(false); }
  void OnDownload();

  void change(const QString& key, qint64 value);
  void changeInTurn(const QString& key, qint64 value);  // unless something is under way
  void OnConfirm(const QString& title, const QString& user, qint64 flag, RecordChange change,
                 std::function<void()> also = {});
  void rotateImage(bool clockwise);
  void imageRequestResult(const CloudkitImage& result, const QString& address, const Completion& stopAction);
  void showReport(const Record& report);
  Completion startAction();  // the spinner turns until the answer has been called

  QuilloraCommunityFolder& folder_ = QuilloraCommunityFolder::getCommunityFolder();
  Record post_;
  std::function<void()> rotated_;
  QList<Ref<View>> buttonsSwitch_;  // from left to right
  Ref<Toggle> banButton_;
  Ref<View> reportedView_;
  Ref<Spinner> indicatorView_ = make<Spinner>(20);
  int pending_ = 0;
};
