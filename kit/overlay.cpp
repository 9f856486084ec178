#include "kit/overlay.h"

#include <algorithm>
#include <vector>

#include "kit/window/window.h"
#include "services/app.h"

namespace {

struct Entry {
  Weak<View> view;
  Overlay overlay;
};

struct Overlays {
  std::vector<Entry> entries;
};

// The index in each superview from the root down. Of two views, the one with the greater path is painted later.
std::vector<qsizetype> pathOf(const View& view) {
  std::vector<qsizetype> path;
  for (const View* child = &view; child->superview(); child = child->superview()) {
    const auto& siblings = child->superview()->subviews();
    path.insert(path.begin(), std::ranges::find(siblings, child, &Ref<View>::get) - siblings.begin());
  }
  return path;
}

std::vector<Entry> shownTopFirst() {
  std::vector<Entry> shown = app().shared<Overlays>().entries;
  std::erase_if(shown, [](const Entry& entry) { return !entry.view || !entry.view->window(); });
  std::ranges::sort(shown, std::greater(), [](const Entry& entry) { return pathOf(*entry.view); });
  return shown;
}

// With a view, only an overlay that holds it acts.
bool sendToTop(std::function<void()> Overlay::*key, const View* inside = nullptr) {
  for (const Entry& entry : shownTopFirst()) {
    const auto& action = entry.overlay.*key;
    if (action && (!inside || inside->isDescendantOfView(entry.view.get()))) action();
    if (action || entry.overlay.modal) return true;
  }
  return false;
}

}  // namespace

void presentOverlay(View& view, Overlay overlay) {
  withdrawOverlay(view);
  app().shared<Overlays>().entries.push_back({&view, std::move(overlay)});
}

void withdrawOverlay(View& view) {
  std::erase_if(app().shared<Overlays>().entries,
                [&](const Entry& entry) { return !entry.view || entry.view == &view; });
}

bool isScreenCovered() {
  return std::ranges::any_of(shownTopFirst(), [](const Entry& entry) { return entry.overlay.modal; });
}

bool isAnswerDue() {
  return std::ranges::any_of(shownTopFirst(), [](const Entry& entry) {
    return entry.overlay.modal && (entry.overlay.cancel || entry.overlay.confirm);
  });
}

bool cancelTopOverlay() { return sendToTop(&Overlay::cancel); }
bool confirmTopOverlay() { return sendToTop(&Overlay::confirm); }

bool isCovered(const View& field) {
  for (const Entry& entry : shownTopFirst()) {
    if (field.isDescendantOfView(entry.view.get())) return false;
    if (entry.overlay.modal) return true;
  }
  return false;
}

void confirmOverlayOf(const View& field) { sendToTop(&Overlay::confirm, &field); }
