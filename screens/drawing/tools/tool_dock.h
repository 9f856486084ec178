#pragma once
// The tools in the tray, their preset boxes, and which one is in use. The first tap on a tool takes it up with the
// brush it had last; the next one opens its box. The card with the brush's settings stands beside the box of the tool
// in hand, and goes with it. Letters are no tool to hold: their box opens at the first tap. Where the tray opens with
// the box, as on a phone, the first tap does both.

#include <map>

#include "screens/drawing/tools/tool_boxes.h"
#include "screens/drawing/tools/tool_tray.h"
#include "ui/tools/brushes/size_wheel.h"

class ToolDock : public Object {
 public:
  // Boxes go into `container`, which lies below the tray.
  ToolDock(ToolTray& tray, View& container, const ToolBoxes& boxes);

  void setUpdater(Delegate<DrawingPimmSettingsUpdater> updater,
                  Delegate<DrawingPimmBoxSystemViewControllerDelegate> host);
  QuilloraBrushSizeBoxViewController& box(const QString& key) { return *boxes_.at(key); }
  DrawingPimmBoxSystemViewController& currentBox();
  QuilloraTollenDelcacoBoxViewController& decalBox() { return *decalBox_; }
  QString currentTool() const { return current_; }
  QString previousTool() const { return previous_; }  // for tools that are left again by themselves

  void setDefault();  // the tool of the last time
  void select(const QString& key);
  void toggleBox();
  void boxDidOpen(DrawingPimmBoxSystemViewController& box, bool open);
  void setColor(const QColor& color);
  void showGuide(const QString& name);  // that lies on the canvas beside the tool in hand; empty: none

 private:
  void tapped(const QString& key);
  bool takeUp(const QString& key);
  void openBox(const QString& key);
  void toggleLetters();
  QPointF placeOfButton(const QString& key) const;  // in the container

  ToolTray& tray_;
  View& container_;
  Delegate<DrawingPimmSettingsUpdater> updater_;
  std::map<QString, Ref<QuilloraBrushSizeBoxViewController>> boxes_;
  Ref<QuilloraTollenDelcacoBoxViewController> decalBox_;
  Ref<QuilloraTollenFontBoxViewController> lettersBox_;
  Ref<SizeWheel> sizeWheel_ = make<SizeWheel>();
  QString current_ = "penbrush", previous_ = "penbrush";
  QColor color_ = Qt::black;
};
