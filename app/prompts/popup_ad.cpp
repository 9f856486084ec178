#include "app/prompts/popup_ad.h"

#include "app/prompts/prompt_views.h"
#include "services/analytics/data_analytics.h"
#include "services/app.h"
#include "services/settings.h"
#include "ui/common/helpers/view_styles.h"
#include "ui/common/look.h"
#include "ui/help/maker_pages.h"

namespace {

constexpr double kLeft = 80, kColumn = 380, kGlow = 500;

Ref<View> makeGlow() {
  constexpr QRectF kExtent(0, 0, kGlow, 2 * kGlow);
  return make<Decoration>("glow", kExtent, [kExtent](QPainter& painter) {
    QRadialGradient glow({0, kGlow}, kGlow);
    glow.setStops({{0, Qt::white}, {0.5, QColor(255, 255, 255, 204)}, {1, QColor(255, 255, 255, 0)}});
    painter.fillRect(kExtent, glow);
  });
}

Ref<Label> makeHeadline(const QString& text, double y, const QColor& color) {
  auto label = make<Label>(QRectF(kLeft, y, kColumn, 62));
  label->setLook({.font = systemFont(50, 600), .color = color, .minimumScale = 0.5});
  label->setText(text);
  return label;
}

class ColoredTextView : public Label {
 public:
  explicit ColoredTextView(QRectF frame) : Label(frame) {
    StyledText text;
    text.runs = {{tr("Discover new powerful tools and take your artworks to the next level with ")},
                 {.text = tr("Morvane Quillora"), .color = colorNamed("accent.text")},
                 {tr("!")}};
    setLook({.font = systemFont(24), .color = Qt::black, .lines = 0, .lineHeight = 34});
    setText(text);
  }
};

}  // namespace

QUrl PopupAdView::quilloraPage() { return storePageOfApp(settings().text("store/companion_id")); }

void PopupAdView::loadView() {
  setView(make<View>(QRectF({}, app().device.screen)));
  view().setBackgroundColor(colorNamed("r_background"));
  auto background = make<ImageView>(QRectF(view().width() - 576, 0, 576, 360));
  background->setImage(imageNamedNoCache("onboarding_content_1"));
  addInMiddle(background, FlexibleLeft);
  addInMiddle(makeGlow());
  addInMiddle(makeTextColumn());
  auto closeButton = make<DrawingPimmButton>(QRectF(0, 0, 62, 62));
  closeButton->setImage(imageNamed("bt.close.black", {30, 30}));
  closeButton->setName("Close");
  closeButton->on(Control::UpInside, this, "close", [this] { close(); });
  view().addSubview(closeButton);
}

void PopupAdView::addInMiddle(const Ref<View>& part, int mask) {
  part->setCenter({part->center().x(), view().height() / 2});
  part->setAutoresizingMask(mask | FlexibleTop | FlexibleBottom);
  view().addSubview(part);
}

Ref<View> PopupAdView::makeTextColumn() {
  auto column = make<View>(QRectF(0, 0, kLeft + kColumn, 380));
  column->addSubview(makeHeadline(tr("Try more"), 0, Qt::black));
  column->addSubview(makeHeadline(tr("Advanced tools"), 62, colorNamed("accent.text")));
  column->addSubview(make<ColoredTextView>(QRectF(kLeft, 140, 350, 140)));
  auto button = makeAccentButton(tr("Try Morvane Quillora"), {kLeft, 320, 340, 60}, 20, 9);
  setShadow(*button, Qt::black, {0, 5}, 0.3, 5);
  button->on(Control::UpInside, this, "try", [this] { openQuilloraPage(); });
  column->addSubview(button);
  return column;
}

void PopupAdView::onViewDidAppear() { KWDataAnalytics::shared().sendEvent("ce_morvane_quillora_popup_appeared"); }
void PopupAdView::onViewDidDisappear() {
  if (!presenting())
    KWDataAnalytics::shared().sendEvent("ce_morvane_quillora_popup_disappeared");  // not at the end of the run
}

void PopupAdView::openQuilloraPage() {
  KWDataAnalytics::shared().sendEvent("ce_try_morvane_from_popup");
  openPage(quilloraPage());
}

void PopupAdView::close() {
  closeView_();
  dismissDissolving(*this);
}
