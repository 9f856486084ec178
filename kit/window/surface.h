#pragma once
// A view with a GLES context and one framebuffer that keeps its contents between frames. It is as large as the view; a
// new size empties it. With a window its texture is shown directly; without one the pixels are read back.

#include "kit/view.h"

class Surface : public View {
 public:
  explicit Surface(QRectF frame = {});
  ~Surface() override;

  double contentScaleFactor() const;
  int drawableWidth() const;  // pixels
  int drawableHeight() const;

  // Binds the framebuffer, too, so that an engine frame can run right inside a touch handler.
  void makeCurrent();
  unsigned framebuffer() const;
  unsigned texture() const;

  virtual void render() {}  // the drawing pass
  void setNeedsDisplay();   // from any thread; many calls are one frame
  void displayIfNeeded();
  void display();   // renders now and returns when it is done; inside a frame it only marks the view
  QImage pixels();  // first row on top

 protected:
  void layoutSubviews() override;
  virtual void drawableSizeDidChange(QSize /*before*/) {}  // pixels; the next frame is due
  void showOnly(QRect pixels);                             // from render(): nothing else of the framebuffer has changed

 private:
  QSize sizeInPixels() const;
  QColor ground() const;
  void drawRect(QPainter& painter) override;
  void drawTexture(QPainter& painter);
  struct State;
  std::shared_ptr<State> state_;
};
