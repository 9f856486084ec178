#include "extras/promotion/community_promotion.h"

#include "kit/window/window.h"
#include "services/app.h"
#include "ui/help/decks/help_tables.h"
#include "ui/help/promotion/ad_view.h"
#include "ui/preferences/panel/maker_links.h"

namespace {

struct HallOfFameLink : Object, VeskOnboardingDelegate {
  bool veskOnboardingViewShouldOpenURL(VeskOnboardingView&, const QUrl& page) override {
    if (!page.path().endsWith("/hallOfFame.php")) return true;
    app().notices.post({kShowCommunityTab});
    return false;
  }
};

}  // namespace

bool showCommunityPromotion() {
  const QUrl page = localizedURLToCommunity();
  if (page.isEmpty()) return false;
  const help_tables::Words words = help_tables::wordsOfCard("help.community");
  const AdConfiguration card{.image = help_tables::pictureOfCard("help.community"),
                             .title = words.title,
                             .description = words.text,
                             .getTitle = tr("More info"),
                             .hideFlag = true,
                             .page = page};
  return VeskAdView::showOnBoardingOnView(keyWindow()->root(), "Community", 0, {}, card,
                                          [](VeskAdView& deck) { deck.delegate = &app().shared<HallOfFameLink>(); });
}
