#pragma once
#include "kit/view.h"

// A sample stroke with the settings shown.
class QuilloraPopupSettingsPreviewView : public View {
 public:
  using View::View;
  void setOpacity(double value) { opacity_ = value; }
  void setSize(double points) { size_ = points; }
  void setTexture(double value) { texture_ = value; }
  void setContrast(double value) { contrast_ = value; }
  void setBrush(const QString& family, const QColor& color) { family_ = family, color_ = color; }
  void drawRect(QPainter& painter) override;

 private:
  double opacity_ = 1, size_ = 10, texture_ = 0, contrast_ = 0;
  QString family_;
  QColor color_ = Qt::black;
};
