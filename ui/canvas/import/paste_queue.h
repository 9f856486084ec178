#pragma once
// Pictures on their way into the drawing. Drawing one at the document's size takes many frames, so workers do it; the
// pictures arrive on the main thread in the order in which they were added.

#include <QImage>
#include <deque>
#include <functional>
#include <mutex>

#include "engine/engine.h"
#include "services/base.h"

class PasteQueue : public Object {
 public:
  using Draw = std::function<QImage()>;             // holds values only
  using Paste = std::function<void(const Bytes&)>;  // bottom row first; none if there was no memory for the picture

  void add(Draw draw, Paste paste);
  void finishNow();  // for whoever can't go on without them
  void clear() { waiting_.clear(); }

 private:
  class Picture {  // drawn once, by whoever comes first; the other waits for it
   public:
    explicit Picture(Draw draw) : draw_(std::move(draw)) {}
    const Bytes& pixels();

   private:
    const Draw draw_;
    std::once_flag drawn_;
    Bytes pixels_;
  };
  struct Entry {
    std::shared_ptr<Picture> picture;
    Paste paste;
    bool isReady = false;
  };
  void pasteWhatIsReady();

  std::deque<std::shared_ptr<Entry>> waiting_;
};
