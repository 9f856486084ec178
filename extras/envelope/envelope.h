#pragma once
// The playful way to share on the tablet: the drawing slips into an envelope, the user drags stamps onto it, and a
// swipe up sends it to all of them. It lies over the gallery, on a table of its own, and is out of sight in all other
// movements of the gallery. Stamps stay on from one drawing to the next.

#include "extras/envelope/stamp_view.h"

class SharingEnvelope : public View {
 public:
  struct Gallery {
    Weak<View> view;
    Weak<View> drawing;                  // where the drawing lies: it rises from there, and goes back there
    std::function<void(bool)> makeRoom;  // or take it back; called inside animations, while `view` lives
  };
  SharingEnvelope();

  void shareDrawing(const Gallery& gallery, const Share& share, const QImage& picture);
  void abandon();  // the gallery goes, and the envelope with it; what is on its way is still sent

 private:
  enum class Phase { Away, Moving, Lifted };
  void addStamps();
  void addGestures();
  void prepare(StampView& stamp);
  void finalizeSharing();
  void stopSharing();
  void cleanAfterSharing();
  void bringGalleryBack();
  void layDrawingInGallery();
  void placeEnvelope(double shift);  // from where it is shown, with the stamps that are on it
  void showSpareStamps(bool shown);
  void placeDrawing(double y) { mainImageView_->setCenter({width() / 2, y}); }
  // Like animate(); `done` only runs while the envelope lives.
  void move(double seconds, double delay, const std::function<void()>& changes, std::function<void()> done = {});

  const Ref<View> table_, captions_, stampLayer_;
  const Ref<ImageView> envelopeBG_, envelopeFG_, mainImageView_;
  QList<Ref<StampView>> stamps_;
  Gallery gallery_;
  Share share_;
  Phase phase_ = Phase::Away;
};
