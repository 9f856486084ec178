#include "app/shortcuts.h"

#include "kit/overlay.h"
#include "services/loop.h"
#include "sharing/dialogs/sharing_dialog.h"
#include "ui/drawing/drawing_screen.h"

namespace {

constexpr double kLookAgain = 0.2;  // seconds

bool canPerformShortcut(DrawingPimmViewController& screen) {
  const auto store = screen.fileManager();
  return store && store->isReady() && !screen.isCanvasBusy() && !isScreenCovered();
}

}  // namespace

QStringList shortcutNames() { return {"last", "new", "import"}; }

std::optional<Shortcut> shortcutNamed(const QString& name) {
  const qsizetype index = shortcutNames().indexOf(name);
  return index < 0 ? std::nullopt : std::optional(Shortcut(index));
}

void performShortcut(Shortcut shortcut, DrawingPimmViewController& screen) {
  if (shortcut == Shortcut::Last) return;  // every start opens it
  QuilloraSharingDialog::cancelCurrentDialog();
  if (!canPerformShortcut(screen))
    return loop().after(kLookAgain, &screen, "shortcut", [shortcut, &screen] { performShortcut(shortcut, screen); });
  screen.fileManager()->newFile(false, [shortcut, self = Weak<DrawingPimmViewController>(&screen)](bool started) {
    if (!started || !self) return;
    if (self->isGalleryOnScreen()) self->fileManagerViewController().cleanAndClose();
    if (shortcut == Shortcut::Import) self->importer().importFrom(PictureSource::Photos);
  });
}
