#pragma once
// Writes a Photoshop document: 8-bit RGB, each layer in four zipped channels, and a merged picture on white for
// programs that read no layers. A layer is packed as it is added, so only one is ever held as pixels.

#include <array>
#include <condition_variable>
#include <mutex>
#include <optional>

#include "document/formats/big_endian.h"
#include "document/package/composite.h"
#include "services/base.h"

// Holds a writer up, from any thread. It acts before the next layer.
class WriterPause {
 public:
  void setPaused(bool paused);
  void setCancelled(bool cancelled);
  bool shouldReturn();  // waits while it is paused; true: cancelled

 private:
  std::mutex mutex_;
  std::condition_variable resumed_;
  bool paused_ = false, cancelled_ = false;
};

class PSDWriter {
 public:
  explicit PSDWriter(QSize size, std::shared_ptr<WriterPause> pause = std::make_shared<WriterPause>())
      : documentSize_(size), pause_(std::move(pause)) {}

  bool shouldFlipLayerData = false;  // the layers are given upside down

  // Bottom first. What of the picture lies beyond the canvas is left out.
  void addLayerWithImage(const QImage& image, const QString& name, const LayerSettings& settings, QPoint offset = {});
  [[nodiscard]] std::optional<Error> createPSDFile(const QString& path);  // as a whole or not at all

 private:
  struct PSDLayer {
    ByteBuffer record;
    std::array<QByteArray, 4> channels;  // red, green, blue, alpha
  };
  void appendFileHeader(ByteBuffer& to) const;
  void appendFileFooter(ByteBuffer& to) const;

  QSize documentSize_;
  const std::shared_ptr<WriterPause> pause_;
  std::vector<PSDLayer> layers_;
  std::optional<Composite> flattenedData_;  // from the first visible layer on
};
