#pragma once
// The one card of the deck "help.movie": a movie that shows the gestures, and captions in the user's language that name
// them, timed to it. If it can't be played the captions run by themselves.

#include "ui/common/widgets/movie_view.h"

class QuilloraHelpMovieView : public View {
 public:
  struct Caption {
    const char* text;
    int fadeInStart, fadeInEnd, fadeOutStart = 0, fadeOutEnd = 0;  // frames of the movie; a button stays
  };
  static QList<Caption> texts();
  static QList<Caption> buttons();
  static int framesPerSecond();

  QuilloraHelpMovieView();
  const Ref<MovieView> player;
  std::function<void()> action;  // of its button
  Signal<> didBecomeReady;

  bool ready() const { return ready_; }
  void playVideo();
  bool canReplay() const { return ready_ && hasEnded_; }
  void replay();

 private:
  void readyForDisplay();
  void addBand(const Caption& caption, bool isButton);

  QList<Ref<View>> bands_;
  bool ready_ = false, hasEnded_ = false;
};
