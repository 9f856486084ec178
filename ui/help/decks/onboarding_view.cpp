#include "ui/help/decks/onboarding_view.h"

#include "kit/controller.h"
#include "kit/localize.h"
#include "services/app.h"

namespace {
constexpr int kTimes = 3;

struct OnboardingDecks {
  Weak<VeskOnboardingView> onScreen;
  QStringList prepared;  // in this run
};
OnboardingDecks& decks() { return app().shared<OnboardingDecks>(); }

QString keyOf(const QString& type) { return "VeskOnboardingView-" + type; }
}  // namespace

bool VeskOnboardingView::isDisplayed() { return decks().onScreen && decks().onScreen->superview(); }

bool VeskOnboardingView::canDisplayType(const QString& type) {
  return !isDisplayed() && !decks().prepared.contains(keyOf(type));
}

Ref<VeskOnboardingView> VeskOnboardingView::prepareOnBoardingForView(View& host, const QString& type, int firstPage,
                                                                     bool contextual) {
  if (contextual ? isDisplayed() : !canDisplayType(type)) return {};
  const QString key = keyOf(type);
  if (!contextual) {
    decks().prepared << key;
    const qint64 count = app().defaults.integerForKey(key);
    if (count >= kTimes) return {};
    app().defaults.set(key, count + 1);
  }
  const auto deck = make<VeskOnboardingView>(key);
  const QList<Ref<View>> parts = loadInterface(key, deck.get());
  for (const Ref<View>& part : parts) fitTexts(*part);
  return deck->prepare(host, parts, firstPage) ? deck : nullptr;
}

bool VeskOnboardingView::prepare(View& host, const QList<Ref<View>>& parts, int firstPage) {
  if (std::ranges::none_of(parts, [](const Ref<View>& part) { return part->tag() == 0; })) return false;
  layOut(host, parts, firstPage);
  decks().onScreen = this;
  return true;
}

bool VeskOnboardingView::showOnBoarding(const Ref<VeskOnboardingView>& deck, Completion completion) {
  if (!deck) {
    if (completion) completion(false);
    return false;
  }
  deck->completionHandler = std::move(completion);
  deck->fadeIn();
  deck->slideIn();
  return true;
}

bool VeskOnboardingView::showOnBoardingOnView(View& host, const QString& type, int firstPage, Completion completion,
                                              bool contextual) {
  return showOnBoarding(prepareOnBoardingForView(host, type, firstPage, contextual), std::move(completion));
}

void VeskOnboardingView::dismiss() {
  if (decks().onScreen == this) decks().onScreen = nullptr;
  finish();
}
