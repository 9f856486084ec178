#include "app/prompts/leave_review.h"

#include "app/prompts/prompt_views.h"
#include "app/prompts/review.h"
#include "services/analytics/data_analytics.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/preferences/panel/maker_links.h"

void LeaveReviewViewController::loadView() {
  const double width = app().device.isPhone() ? 272 : 340, inner = width - 48;
  auto card = make<View>(QRectF(0, 0, width, 324));
  card->setBackgroundColor(colorNamed("panel"));
  auto icon = make<ImageView>(QRectF(width / 2 - 36, 28, 72, 72));
  icon->setImage(imageNamedNoCache("splash.icon"));
  dressPicture(*icon, 16);
  auto title = makeCenteredLabel({24, 116, inner, 28}, systemFont(22, 600), colorNamed("ink"));
  title->setText(tr("Do you enjoy Quillora?"));
  auto text = makeCenteredLabel({24, 152, inner, 60}, systemFont(15), colorNamed("quiet"));
  text->setText(tr("A few words from you help others to find it."));
  auto review = makeAccentButton(tr("Leave a review"), {24, 216, inner, 48}, 17, 12);
  review->on(Control::UpInside, this, "review", [this] { answer(true); });
  auto decline = makeTextButton(tr("No thanks"), {24, 270, inner, 44}, Qt::AlignHCenter);
  decline->on(Control::UpInside, this, "decline", [this] { answer(false); });
  for (const Ref<View>& view : QList<Ref<View>>{icon, title, text, review, decline}) card->addSubview(view);
  setView(card);
}

void LeaveReviewViewController::answer(bool willReview) {
  Review::setNoReviewTapped();
  KWDataAnalytics::shared().sendEvent(willReview ? "leave_review_tapped" : "no_thanks_tapped");
  dismissDissolving(*this);
  if (willReview) openPage(reviewPage());
}
