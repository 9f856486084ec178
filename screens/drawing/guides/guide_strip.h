#pragma once
// The strip to the left of the guides' options bar: put the guide away, help, and for shapes the choice of outline.

#include "ui/canvas/guides/shape_outlines.h"
#include "ui/common/button.h"

class GuideStrip : public View {
 public:
  struct Actions {
    std::function<void()> close, help;
    std::function<RulerShape()> shape;
    std::function<void(RulerShape)> setShape;
  };
  GuideStrip(View& host, Actions actions);  // it waits below the host's lower edge

  void show(bool withShapes);
  void hide();
  bool isShapePickerOpen() const { return shapePicker_ != nullptr; }
  void closeShapePicker();

 private:
  Ref<DrawingPimmButton> addButton(const char* icon, const char* name, std::function<void()> action);
  void toggleShapePicker();
  void place(bool shown);

  View& host_;
  Actions actions_;
  Ref<DrawingPimmButton> shapesButton_;
  Ref<View> shapePicker_;
};
