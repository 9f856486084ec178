#pragma once
// The tools of a tablet, in the bar at the left edge. The one in use is its white icon on an accent tab, which runs on
// through the gap of its box.

#include "screens/drawing/tools/tool_tray.h"

class TabletTray : public ToolTray {
 public:
  explicit TabletTray(View& bar);

  void showTool(const QString& key, bool animated) override;
  void showBox(OpenBox box) override;

 private:
  Ref<View> tab_;
  Ref<ImageView> icon_;
};
