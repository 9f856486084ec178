#pragma once
// The buttons of the tools, dipped in the drawing colour. It shows and reports; what a tap does is for the ToolDock to
// say. A tablet has them in a bar that is always there, a phone in a tray that comes out of its dock.

#include <map>

#include "ui/common/button.h"

class ToolTray : public Object {
 public:
  struct Actions {
    std::function<void(const QString& key)> tapped;
    std::function<void()> openPresets;                                   // of the tool in hand, if it has any
    std::function<bool(const QString& key, const Wheel& wheel)> turned;  // whether it was of use
    std::function<bool(const QString& key)> hasSize;                     // that the wheel turns
  };
  Actions actions;

  enum class OpenBox { None, Presets, Pages };
  virtual void showTool(const QString& key, bool animated) = 0;
  virtual void showBox(OpenBox box) = 0;
  virtual void dip(const QColor& paint);
  void showGuide(bool lies);  // on the canvas, beside the tool in hand

  // Of a tray that comes and goes.
  virtual bool opensWithBox() const { return false; }
  virtual bool isOpen() const { return false; }
  virtual void makeRoom() {}  // for another panel

  View& button(const QString& key) const { return *buttons_.at(key); }

 protected:
  void addButtons(View& host, QRectF (*frameOfSlot)(int));
  virtual void tapped(const QString& key) { actions.tapped(key); }

  std::map<QString, Ref<DrawingPimmButton>> buttons_;
};
