#pragma once
// One drawing on its poster's page: picture, title, likes, and the buttons to import and to report it.

#include "kit/controls/widgets.h"
#include "sharing/community/records/image_manager.h"

class QuilloraCommunitySingleDrawingView : public View {
 public:
  enum class ImageMode { None, Preview, FullSize };  // the further from the middle of the page, the less
  struct Actions {
    std::function<void(const Record& post, const QImage& fullSize, QRectF from)> import_;  // `from` is in the window
    std::function<void()> importIsOffered;
    std::function<void()> rotated;
  };
  QuilloraCommunitySingleDrawingView(QRectF picture, const Record& post, Actions actions);

  void changeImageMode(ImageMode mode);
  ImageView& currentDrawingView() const { return *currentDrawingView_; }
  Button& downLoadButton() const { return *downLoadButton_; }

 private:
  void imageRequestResult(ImageMode mode, const QImage& image);
  void voteCountAsUpdated();

  Record post_;
  Actions actions_;
  ImageMode mode_ = ImageMode::None;
  QImage fullSize_;
  Ref<ImageView> currentDrawingView_;
  Ref<Spinner> loadingIndicator_ = make<Spinner>();
  Ref<Button> downLoadButton_, reportButton_;
};
