#pragma once
// A deck whose pages are an interface, registered under the deck's key: "VeskOnboardingView-TYPE". Unless it is
// contextual it shows once in a run, and three times in all.

#include <QUrl>

#include "ui/help/decks/card_deck.h"

class VeskOnboardingView;

struct VeskOnboardingDelegate {
  virtual ~VeskOnboardingDelegate() = default;
  virtual bool veskOnboardingViewShouldOpenURL(VeskOnboardingView&, const QUrl&) { return true; }
};

class VeskOnboardingView : public CardDeck {
 public:
  explicit VeskOnboardingView(const QString& key) : CardDeck(key) {}
  Delegate<VeskOnboardingDelegate> delegate;

  static bool isDisplayed();
  static bool canDisplayType(const QString& type);
  static Ref<VeskOnboardingView> prepareOnBoardingForView(View& host, const QString& type, int firstPage,
                                                          bool contextual);
  // Whether a deck is shown. The completion runs when it has left; at once and with false if there is none.
  static bool showOnBoarding(const Ref<VeskOnboardingView>& deck, Completion completion);
  static bool showOnBoardingOnView(View& host, const QString& type, int firstPage = 0, Completion completion = {},
                                   bool contextual = false);

 protected:
  [[nodiscard]] bool prepare(View& host, const QList<Ref<View>>& parts, int firstPage);  // false without a page
  void dismiss() override;
};
