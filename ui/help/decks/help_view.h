#pragma once
// A deck of help cards, by its type: "help.layers", "help.pencil" … Which cards a type has stands in
// assets/help/keys.plist. A deck that the user asks for is "contextual" and always opens; one that a screen opens by
// itself does so three times, and offers to switch all such decks off.

#include "ui/help/decks/card_deck.h"

class Button;

inline constexpr const char* kHelpViewWasDisabled = "QuilloraHelpViewWasDisabled";

class QuilloraHelpView : public CardDeck {
 public:
  explicit QuilloraHelpView(const QString& type) : CardDeck(type) {}

  // Whether a deck is shown. The completion runs when it has left; at once and with false if there is none.
  // A type that begins with "help" opens where it was left, whatever `firstPage` says.
  static bool showHelpOnView(View& host, const QString& type, int firstPage = 0, Completion completion = {},
                             bool contextual = false);
  static Ref<QuilloraHelpView> prepareOnBoardingForView(View& host, const QString& type, int firstPage,
                                                        bool contextual);
  static bool showOnBoarding(const Ref<QuilloraHelpView>& deck, Completion completion);

  static bool isEnabled();  // the decks that open by themselves
  static bool isDisplayed() { return currentHelpView() != nullptr; }
  static QuilloraHelpView* currentHelpView();
  static bool canDisplayType(const QString& type);
  static int maxForType(const QString& type);
  static int displayedPagesForType(const QString& type);  // the furthest page that was reached

  using CardDeck::hide;
  void hide(bool remove) { leave(remove); }
  void hideThen(std::function<void()> next);  // after the completion that it has
  void moreHelp();
  void disableContextualHelp();
  void openAppStore();
  void replay();

 private:
  QList<Ref<View>> makeCards();
  QList<Ref<View>> makeMovie();
  Ref<Button> addButton(const QString& title, double fontSize, void (QuilloraHelpView::*action)());
  bool fillsPhone() const;
  void placeButton(Button& button, Qt::Alignment side);
  void addMovieButtons();
  void displayReplayButton();
  void currentViewDidChange() override;
  void dismiss() override;

  Ref<Button> skipButton_, replayButton_;
};

// Over the whole window: for a help button, and for a screen that explains itself unasked.
void showHelpDeck(const QString& type);
void offerHelpDeck(const QString& type);

// For the help button of a hint, which makes way for the deck. Empty, so no button, for a type without cards.
std::function<void()> helpActionForHint(const QString& hintKey, const QString& type);
