#include "app/shortcuts.h"

#include "kit/overlay.h"
#include "screens/drawing/drawing_screen.h"
#include "screens/gallery/gallery_hints.h"
#include "services/loop.h"
#include "ui/canvas/import/import_host.h"

namespace {

constexpr double kLookAgain = 0.2;  // seconds

// The splash and saves end by themselves.
bool isFree(DrawingPimmViewController& screen) {
  const auto store = screen.fileManager();
  return store && store->isReady() && !screen.isCanvasBusy() && !isScreenCovered();
}

// A piece that floats belongs to the drawing that is left. What asks for an answer gets the one that changes nothing.
void closeQuestions() {
  constexpr int kMost = 8;  // one over the other; the splash doesn't hear it
  importHost()->layDown();
  for (int i = 0; i < kMost && isAnswerDue(); ++i) cancelTopOverlay();
}

void startWhenFree(Shortcut shortcut, DrawingPimmViewController& screen) {
  if (!isFree(screen))
    return loop().after(kLookAgain, &screen, "shortcut", [shortcut, &screen] { startWhenFree(shortcut, screen); });
  screen.fileManager()->newFile(false, [shortcut, self = Weak<DrawingPimmViewController>(&screen)](bool started) {
    if (!started || !self) return;
    if (self->isGalleryOnScreen()) self->fileManagerViewController().cleanAndClose();
    if (shortcut == Shortcut::Import) self->importer().importFrom(PictureSource::Photos);
  });
}

}  // namespace

QStringList shortcutNames() { return {"last", "new", "import"}; }

std::optional<Shortcut> shortcutNamed(const QString& name) {
  const qsizetype index = shortcutNames().indexOf(name);
  return index < 0 ? std::nullopt : std::optional(Shortcut(index));
}

void performShortcut(Shortcut shortcut, DrawingPimmViewController& screen) {
  if (shortcut == Shortcut::Last) return;  // every start opens it
  if (!screen.canLoadImage()) return screen.tell({.text = "Choose a paper or cancel first, then start a new drawing."});
  closeQuestions();
  gallery_hints::drawingWillBeMade();
  startWhenFree(shortcut, screen);
}
