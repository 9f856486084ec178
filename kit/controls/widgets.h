#pragma once
// Small controls with a look of their own.

#include "kit/controls/control.h"

class Slider : public Control {  // sends ValueChanged while it is dragged
 public:
  explicit Slider(QRectF frame = {});
  double value() const { return value_; }
  void setValue(double value, bool animated = false);
  void setRange(double minimum, double maximum);
  void layoutSubviews() override;
  QSizeF sizeThatFits(QSizeF limit) const override;

 protected:
  void stateChanged() override;
  bool beginTracking(Touch& touch) override;
  bool continueTracking(Touch& touch) override;

 private:
  double value_ = 0, minimum_ = 0, maximum_ = 1, grip_ = 0;
  Ref<View> track_, filled_, thumb_;
};

class Switch : public Control {  // sends ValueChanged
 public:
  explicit Switch(QPointF corner = {});
  bool on() const { return on_; }
  void setOn(bool on, bool animated = false);
  using Control::on;
  QSizeF sizeThatFits(QSizeF) const override { return bounds().size(); }
  bool pointInside(QPointF point) const override;  // it is lower than a finger needs

 protected:
  void stateChanged() override;
  void endTracking(Touch& touch) override;

 private:
  bool on_ = false;
  Ref<View> thumb_;
};

class Segments : public Control {  // one of a few short texts; sends ValueChanged
 public:
  explicit Segments(const QStringList& titles, QRectF frame = {});
  int selectedIndex() const { return selectedIndex_; }
  void setSelectedIndex(int index);  // -1: none
  void layoutSubviews() override;

 protected:
  void stateChanged() override;
  bool beginTracking(Touch& touch) override;

 private:
  QList<Ref<Label>> labels_;
  Ref<View> plate_;
  int selectedIndex_ = 0;
};

class PageControl : public Control {  // dots; a tap beside the current one goes a page further and sends ValueChanged
 public:
  explicit PageControl(QRectF frame = {});
  void setNumberOfPages(int pages);
  int currentPage() const { return current_; }
  void setCurrentPage(int page);
  void setColors(const QColor& dots, const QColor& currentDot);
  void drawRect(QPainter& painter) override;
  QSizeF sizeThatFits(QSizeF limit) const override;

 protected:
  void endTracking(Touch& touch) override;

 private:
  int pages_ = 0, current_ = 0;
  QColor dots_, currentDot_;
};

class Spinner : public View {  // something is going on; hidden while it stands still
 public:
  explicit Spinner(double size = 24);
  void start();
  void stop();
  bool isSpinning() const { return !hidden(); }
  void setColor(const QColor& color);
  void drawRect(QPainter& painter) override;

 private:
  QColor color_;
  int step_ = 0;
};

class ProgressBar : public View {
 public:
  explicit ProgressBar(QRectF frame = {});
  double progress() const { return progress_; }
  void setProgress(double progress, bool animated = false);  // 0 to 1
  void layoutSubviews() override;

 private:
  double progress_ = 0;
  Ref<View> filled_;
};

// Lays its visible subviews side by side or one below the other, each in the size that fits it.
class StackView : public View {
 public:
  enum Axis { Horizontal, Vertical };
  explicit StackView(Axis axis = Horizontal, double spacing = 8, QRectF frame = {});
  void layoutSubviews() override;
  QSizeF sizeThatFits(QSizeF limit) const override;

 private:
  QList<Ref<View>> visible() const;
  QSizeF turned(QSizeF size) const { return axis_ == Horizontal ? size : size.transposed(); }
  const Axis axis_;
  const double spacing_;
};
