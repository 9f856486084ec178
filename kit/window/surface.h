#pragma once
// A view that GLES draws. It draws its picture straight into the window; whoever wants the pixels gets them read back
// from a framebuffer that is made for that.

#include "kit/view.h"

class Surface : public View {
 public:
  explicit Surface(QRectF frame = {});
  ~Surface() override;

  double contentScaleFactor() const;
  int drawableWidth() const;  // pixels
  int drawableHeight() const;

  void makeCurrent();  // the context, so that a frame can run right inside a touch handler

  virtual void render() {}  // the drawing pass: gets ready what draw() shows
  void setNeedsDisplay();   // from any thread; many calls are one frame
  void displayIfNeeded();
  void display();   // renders now and returns when it is done; inside a frame it only marks the view
  QImage pixels();  // first row on top

 protected:
  void layoutSubviews() override;
  virtual void drawableSizeDidChange(QSize /*before*/) {}  // pixels; the next frame is due
  void showOnly(QRect pixels);                             // from render(): nothing else of the picture has changed

  struct Target {
    QSize size;        // of the framebuffer that is bound, pixels
    QTransform place;  // leads from the view's pixels to its pixels; y down
    QRect part;        // of it: what lies around this stays
  };
  // Shows what the last frame has got ready, in this view's context or the window's, which shares its textures. False
  // while there is nothing whole.
  virtual bool draw(const Target& target) = 0;
  virtual void willBeShownAt(double /*scale*/) {}  // pixels of the target for one of the view; in this view's context
  void keepPicture();                              // it is shown until draw() has another one

 private:
  QSize sizeInPixels() const;
  QColor ground() const;
  void drawRect(QPainter& painter) override;
  void drawInWindow(QPainter& painter);
  void aimAt(double scale);
  struct State;
  std::shared_ptr<State> state_;
};
