#pragma once
// How boxes, sheets and the community put something onto the drawing. The drawing screen answers.

#include "ui/canvas/import/picture.h"
#include "ui/canvas/stickers/sticker_parameters.h"

#include <QPointF>

#include "services/base.h"

class QuilloraImageImportViewController;

enum class PictureSource { Files, Photos, Camera };

struct ImportHost {
  static constexpr QPointF kMiddle{-500, -500};  // as a position: of the screen
  virtual ~ImportHost() = default;

  virtual bool hasCamera() const { return false; }
  // The user chooses a file, which is read on a worker. One that can't be read gives an alert, and `then` isn't called.
  virtual void choosePicture(PictureSource, std::function<void(ScalablePicture)> /*then*/) {}

  virtual void openImageImportWithImage(ScalablePicture) {}
  virtual void openImageImportAsBackground(ScalablePicture) {}  // on white paper, into the bottom layer
  // As light grey lines over the whole document. The overlay stays while a new drawing is started; the caller may show
  // its imageView(), and ends it with ok() or cancel(). None for a picture without pixels.
  virtual Ref<QuilloraImageImportViewController> openImageImportWithImageForModel(const QImage&) { return {}; }

  // In the current colour; positions are points of the screen.
  virtual void addStickerOnScreenAndPopBox(const DrawingPimmStickerParameters&, QPointF /*position*/) {}
  virtual void addTextStickerOnScreenAndPopBox(const QString& /*fontName*/, QPointF /*position*/) {}

  // The drawing is left: what floats stays where it is, but for a text that nobody typed.
  virtual void layDown() {}
};

Delegate<ImportHost>& importHost();  // of the current app
