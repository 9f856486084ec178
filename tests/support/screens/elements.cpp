// A sheet of all controls in their states, to be held against the style guide.

#include "kit/controls/alert.h"
#include "kit/controls/fields.h"
#include "kit/controls/widgets.h"
#include "tests/support/screens.h"

namespace {

constexpr int kStates[] = {Control::Normal, Control::Highlighted, Control::Selected, Control::Disabled};

template <class T, class... Arguments>
T& add(View& to, Arguments&&... arguments) {
  auto view = make<T>(std::forward<Arguments>(arguments)...);
  to.addSubview(view);
  return *view;
}

void caption(View& to, QPointF at, const QString& text, double size = 13, int weight = 400,
             const char* color = "quiet.table") {
  auto& label = add<Label>(to, QRectF(at, QSizeF(260, size + 8)));
  label.setText(text);
  label.setFont(systemFont(size, weight));
  label.setTextColor(app().bundle.color(color));
}

View& panel(View& to, QRectF frame) {
  auto& view = add<View>(to, frame);
  view.setBackgroundColor(app().bundle.color("panel"));
  view.setCornerRadius(10);
  view.setShadow({QColor(0, 0, 0, 26), 3, {}});
  return view;
}

void show(Control& control, int state) {
  control.setHighlighted(state & Control::Highlighted);
  control.setSelected(state & Control::Selected);
  control.setEnabled(!(state & Control::Disabled));
}

void buttons(View& root) {
  caption(root, {308, 20}, "States");
  double x = 308;
  for (int state : kStates) {
    auto& disc = add<Button>(root, QRectF(x + 13, 68, 46, 46));
    disc.setBackgroundColor(QColor(255, 255, 255, 128));
    disc.setName("layers");
    disc.setCornerRadius(23);
    disc.setImage(imageNamed("bt.layers"));
    show(disc, state);
    auto& text = add<Button>(root, QRectF(x, 182, 72, 36));
    text.setTitle(state == Control::Selected ? "OK" : "Cancel");
    text.setTitleColor(app().bundle.color("accent"), Control::Selected);
    show(text, state);
    auto& tool = panel(root, {x, 232, 72, 46});
    const char* names[] = {"tool.pencil", "tool.marker", "tool.paint", "tool.ink"};
    auto& picture = add<ImageView>(tool, QRectF(16, 3, 40, 40));
    picture.setImage(imageNamedInColor(names[int((x - 308) / 84)], QColor(0x2e, 0x5c, 0x8a), {40, 40}));
    x += 84;
  }
}

void sliders(View& root) {
  auto& card = panel(root, {308, 300, 324, 164});
  double y = 14;
  for (auto [name, value, enabled] : {std::tuple{"Opacity", 0.64, true}, {"Texture", 0.75, false}}) {
    caption(card, {16, y}, name, 13, 400, "quiet");
    auto& slider = add<Slider>(card, QRectF(16, y + 18, 292, 40));
    slider.setValue(value);
    slider.setEnabled(enabled);
    y += 70;
  }
}

void others(View& root) {
  auto& card = panel(root, {660, 50, 336, 280});
  caption(card, {16, 12}, "Share Folder is ON", 17, 600, "ink");
  caption(card, {16, 36}, "Between all your devices", 13, 400, "quiet");
  add<Switch>(card, QPointF(268, 18)).setOn(true);
  add<Switch>(card, QPointF(268, 62));
  add<Segments>(card, QStringList{"inch", "cm"}, QRectF(16, 66, 160, 32)).setSelectedIndex(1);
  auto& field = add<TextField>(card, QRectF(16, 112, 304, 36));
  field.setText("Garden studies");
  field.becomeFirstResponder();
  add<TextField>(card, QRectF(16, 158, 304, 36)).setPlaceholder("Name of the folder");
  add<ProgressBar>(card, QRectF(16, 214, 200, 4)).setProgress(0.4);
  add<Spinner>(card).start();
  card.subviews().last()->setFrame({280, 204, 24, 24});
  auto& pages = add<PageControl>(card, QRectF(16, 232, 304, 40));
  pages.setNumberOfPages(5);
  pages.setCurrentPage(1);
}

void type(View& root) {
  double y = 300;
  for (auto [text, size, weight] : {std::tuple{"Garden studies", 22, 600},
                                    {"Layer options", 17, 600},
                                    {"Duplicate, Transform, Flip", 15, 400},
                                    {"Colour blending", 13, 400},
                                    {"Modified 14 March", 11, 400}}) {
    caption(root, {58, y}, text, size, weight, "ink");
    y += 32;
  }
}

}  // namespace

const Screens kScreens([] {
  addScreen("elements", [](Stage& stage) {
    buttons(stage.root());
    sliders(stage.root());
    others(stage.root());
    type(stage.root());
  });
  addScreen("alert", [](Stage&) {
    auto alert =
        make<QuilloraAlertView>("Clear this layer?", "The other layers stay as they are.\nUndo brings it back.");
    alert->button("Cancel", QuilloraAlertView::CancelButton).button("Clear", QuilloraAlertView::Destructive).show();
  });
});
