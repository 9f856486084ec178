#pragma once
// The deck of promotions: a card for each application of the catalogue. Its types are "Basic", which needs something to
// show; "Contextual", "Facebook" and "Community", whose first card the caller fills; and "Rate", which asks for stars.

#include "ui/help/decks/onboarding_view.h"
#include "ui/help/promotion/ad_manager.h"

class AdCard;
class Button;

struct AdConfiguration {  // of the first card; what is empty comes from the catalogue
  Image image;
  QString title, description, getTitle, moreInfoTitle;
  bool hideFlag = false, hideGet = false, hideMoreInfo = false;
  std::function<void()> displayMail;  // with it, a low rating asks what could be better
  QUrl page;                          // where its buttons lead
};

class VeskAdView : public VeskOnboardingView {
 public:
  using Configuration = std::optional<AdConfiguration>;
  VeskAdView(const QString& key, bool contextual, Configuration configuration);

  // A contextual deck has only its first card, and as "Basic" it needs a running campaign.
  static Ref<VeskAdView> prepareOnBoardingForView(View& host, QString type, int firstPage, bool contextual,
                                                  Configuration configuration = {});
  static bool showOnBoardingOnView(View& host, const QString& type, int firstPage = 0, Completion completion = {},
                                   bool contextual = false);
  static bool showOnBoardingOnView(View& host, const QString& type, int firstPage, Completion completion,
                                   const AdConfiguration& configuration,
                                   const std::function<void(VeskAdView&)>& initialization = {});

  void buy();
  void moreInfo(Button& sender);
  void dontAskAgain();

 private:
  bool asksForStars() const { return key().contains("Rate"); }
  QList<Ref<View>> makeCards();
  Ref<AdCard> makeCard(int index, int count);
  void configure(AdCard& card);
  Ref<Button> makeGetButton(const QString& title);
  QList<Ref<Button>> makeStars();
  QUrl currentLink() const;
  void askWhatCouldBeBetter();
  void loaded() override;

  const bool contextual_;
  const Configuration configuration_;
  const AdManager::Apps apps_;
};
