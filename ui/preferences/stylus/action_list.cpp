#include "ui/preferences/stylus/action_list.h"

#include "kit/controls/popover.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/common/look.h"

using ActionList = QuilloraStylusButtonActionsViewController;

namespace {

using Preferences = QuilloraInfoSettings;

struct PartRow {
  const char *caption, *key;
  int Preferences::*action;
  ActionList::Kind kind;
};
constexpr PartRow kParts[] = {
    {"Finger", "QuilloraInfoFingerAction", &Preferences::fingerAction, ActionList::Kind::Finger},
    {"Eraser end", "QuilloraInfoEraserAction", &Preferences::eraserAction, ActionList::Kind::Finger},
    {"Button 1", "QuilloraInfoButton1Action", &Preferences::button1Action, ActionList::Kind::Button},
    {"Button 2", "QuilloraInfoButton2Action", &Preferences::button2Action, ActionList::Kind::Button},
};
const PartRow& rowOf(StylusPart part) { return kParts[int(part)]; }
int actionOf(StylusPart part) { return Preferences::shared().*rowOf(part).action; }

}  // namespace

QString captionOf(StylusPart part) { return tr(rowOf(part).caption); }
QString actionTitleOf(StylusPart part) { return ActionList::titles(rowOf(part).kind).value(actionOf(part), "–"); }

void setActionOf(StylusPart part, int action) {
  Preferences::shared().*rowOf(part).action = action;
  app().defaults.set(rowOf(part).key, action);
}

Ref<ActionList> makeActionListFor(StylusPart part) {
  return make<ActionList>(rowOf(part).kind, captionOf(part), actionOf(part));
}

QStringList ActionList::titles(Kind kind) {
  if (kind == Kind::Finger) return {tr("Nothing"), tr("Tool Without Pressure"), tr("Erase")};
  if (kind == Kind::Connect) return {tr("Connect"), tr("Hide")};
  return {tr("Undo"), tr("Redo"), tr("Color Eyedropper"), tr("Color picker")};
}

ActionList::QuilloraStylusButtonActionsViewController(Kind kind, const QString& caption, int chosen) {
  const QStringList rows = titles(kind);
  setView(make<View>(QRectF(0, 0, kListWidth, kListRow * double(rows.size() + 1) + 4)));
  addListCaption(view(), caption);
  for (int action = 0; action < rows.size(); ++action)
    addListRow(view(), action, rows[action], action == chosen, [this, action] { select(action); });
}

void ActionList::select(int action) {
  dismissPopoverOf(*this);
  delegate->stylusButtonControllerDidSelectAction(*this, action);
}

void addListCaption(View& list, const QString& caption) {
  auto label = makeCaption(caption, {0, 0, kListWidth, kListRow});
  label->setAlignment(Qt::AlignCenter);
  list.addSubview(label);
}

void addListRow(View& list, int row, const QString& title, bool chosen, std::function<void()> action) {
  const double y = kListRow * (row + 1);
  auto button = makeTextButton(title, {0, y + 1, kListWidth, kListRow - 1}, Qt::AlignHCenter, chosen);
  button->on(Control::UpInside, &list, "select", std::move(action));
  list.addSubview(makeHairline({0, y, kListWidth, 1}));
  list.addSubview(button);
}

void presentInPopover(const Ref<Controller>& content, View& source) {
  make<Popover>(content, content->view().bounds().size())->presentFromView(source);
}

void dismissPopoverOf(Controller& content) {
  for (View* view = &content.view(); view; view = view->superview())
    if (auto* popover = dynamic_cast<Popover*>(view)) return popover->dismiss();
}
