#pragma once
// A community drawing becomes the template of a new one: light grey lines to draw over.

#include <QImage>
#include <functional>

#include "services/cloud/record.h"

class QuilloraFileManager;

struct CommunityTemplate {
  Record post;
  QImage image;
  QRectF from;  // where it is seen, in the window
};

// `leaveGallery` runs if the new drawing could be started, `done` in any case.
void launchImageImport(const CommunityTemplate& chosen, Ref<QuilloraFileManager> store,
                       std::function<void()> leaveGallery, std::function<void()> done);
