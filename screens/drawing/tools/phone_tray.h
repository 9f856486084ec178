#pragma once
// The tools of a phone. The dock shows the one in hand; a tap on it brings out its presets, and beside them a tray with
// all tools. Boxes with pages take the tray's place.

#include "screens/drawing/tools/tool_tray.h"

class PhoneTray : public ToolTray {
 public:
  PhoneTray(View& place, View& dock, QRectF toolButton);

  void showTool(const QString& key, bool animated) override;
  void showBox(OpenBox box) override { show(box == OpenBox::Presets, box != OpenBox::None); }
  void dip(const QColor& paint) override;

  bool opensWithBox() const override { return true; }
  bool isOpen() const override { return open_; }
  void makeRoom() override;

 private:
  void tapped(const QString& key) override;
  void toggle();
  void show(bool tray, bool open);

  Ref<View> tray_, mark_;
  Ref<DrawingPimmButton> toolButton_;
  QString tool_ = "pen";
  bool open_ = false;  // the tray, or a box in its place
};
