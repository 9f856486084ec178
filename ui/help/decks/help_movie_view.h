#pragma once
// The one card of the deck "help.movie": captions that name the gestures, timed to a movie that shows them. No such
// movie ships; without a player the captions run by themselves.

#include "kit/view.h"

class QuilloraHelpMovieView : public View {
 public:
  struct Caption {
    const char* text;
    int fadeInStart, fadeInEnd, fadeOutStart = 0, fadeOutEnd = 0;  // frames of the movie; a button stays
  };
  static QList<Caption> texts();
  static QList<Caption> buttons();

  // Whoever lays a movie into the card answers these, and calls readyForDisplay() at its first picture.
  struct Player {
    std::function<bool()> hasEnded;
    std::function<void()> playFromStart;
  };

  QuilloraHelpMovieView();
  std::optional<Player> player;
  std::function<void()> action;  // of its button
  Signal<> didBecomeReady;

  bool ready() const { return ready_; }
  void playVideo();
  void readyForDisplay();
  bool canReplay() const { return ready_ && player && player->hasEnded(); }
  void replay();

 private:
  void addBand(const Caption& caption, bool isButton);

  QList<Ref<View>> bands_;
  bool ready_ = false;
};
