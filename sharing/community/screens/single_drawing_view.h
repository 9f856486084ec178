#pragma once
// One drawing on its poster's page: picture, title, likes, and the buttons to import and to report it.

#include "kit/controls/widgets.h"
#include "sharing/community/records/image_manager.h"

class QuilloraCommunityLikeCheckBox;

class QuilloraCommunitySingleDrawingView : public View {
 public:
  enum class ImageMode { None, Preview, FullSize };  // the further from the middle of the page, the less
  struct Actions {
    std::function<void(const Record& post, const QImage& fullSize, QRectF from)> import_;  // `from` is in the window
    std::function<void()> imageAsUpdated;  // its full size is there, and with it the import button
    std::function<void()> rotated;
  };
  QuilloraCommunitySingleDrawingView(QRectF picture, const Record& post, Actions actions);

  void changeImageMode(ImageMode mode);
  QString getRecordName() const { return post_.id; }
  ImageView& currentDrawingView() const { return *currentDrawingView_; }
  Button& downLoadButton() const { return *downLoadButton_; }
  bool isDownLoadButtonCentered() const { return !reportButton_->hidden(); }

 private:
  void updateImageInfos();
  void addModerationPanel();
  void requestImage();
  void imageRequestResult(const CloudkitImage& result);
  void voteCountAsUpdated(qint64 likes);
  void Download();
  void Report();

  Record post_;
  Actions actions_;
  ImageMode currentImageMode_ = ImageMode::None;
  QImage fullSize_;
  Ref<ImageView> currentDrawingView_;
  Ref<Spinner> loadingIndicator_ = make<Spinner>();
  Ref<QuilloraCommunityLikeCheckBox> voteView_;
  Ref<Button> downLoadButton_, reportButton_;
};
