#include "ui/preferences/stylus/palm_rejection.h"

#include "kit/controls/widgets.h"
#include "services/app.h"
#include "ui/canvas/stylus/stylus_kits.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/common/look.h"

namespace {

const QString kEnabledKey = "enableWritingStyle", kHandKey = "wacomHandPosition";

struct HandPosition {
  const char *name, *image;
  Handedness value;
};
constexpr HandPosition kHandPositions[] = {
    {"Disabled", "HandPositionNone", Handedness::Unknown},
    {"Right Upward", "HandPositionRightUp", Handedness::RightUpward},
    {"Right", "HandPositionRight", Handedness::Right},
    {"Right Downward", "HandPositionRightDown", Handedness::RightDownward},
    {"Left Upward", "HandPositionLeftUp", Handedness::LeftUpward},
    {"Left", "HandPositionLeft", Handedness::Left},
    {"Left Downward", "HandPositionLeftDown", Handedness::LeftDownward},
};

int currentHandRow() {
  if (!QuilloraStylusState::shared().palmRejection) return 0;
  const auto found =
      std::ranges::find(kHandPositions, TouchManager::GetTouchManager().getHandedness(), &HandPosition::value);
  return found == std::end(kHandPositions) ? 0 : int(found - kHandPositions);
}

}  // namespace

void loadPalmRejection() {
  auto& state = QuilloraStylusState::shared();
  if (const QVariant enabled = app().defaults.value(kEnabledKey); enabled.isValid())
    state.palmRejection = enabled.toBool();
  if (const qint64 hand = app().defaults.integerForKey(kHandKey); hand >= 1 && hand <= int(Handedness::LeftDownward)) {
    state.handPosition = int(hand);
    TouchManager::GetTouchManager().setHandedness(Handedness(hand));
  }
}

void storePalmRejection() {
  auto& state = QuilloraStylusState::shared();
  if (state.palmRejection) {
    state.handPosition = int(TouchManager::GetTouchManager().getHandedness());
    app().defaults.set(kHandKey, state.handPosition);
  }
  app().defaults.set(kEnabledKey, state.palmRejection);
}

QString writingStyleTitle() {
  if (!QuilloraStylusState::shared().palmRejection) return tr("Disabled");
  const QStringList styles{tr("Right Vertical"), tr("Right Average"), tr("Right Horizontal"),
                           tr("Left Vertical"),  tr("Left Average"),  tr("Left Horizontal")};
  return styles.value(JotStylusManager::sharedInstance().writingStyle());
}

QString handPositionTitle() { return tr(kHandPositions[currentHandRow()].name); }

void PalmRejectionList::onViewDidDisappear() {
  storePalmRejection();
  if (closed) closed();
}

// --- Hand position --------------------------------------------------------------------------------------------------

void HandPositionTableViewController::loadView() {
  const double rowHeight = app().device.isPhone() ? 32 : 50, margin = 10;
  const double height = rowHeight * std::size(kHandPositions);
  setView(make<View>(QRectF(0, 0, 280, height + 2 * margin)));
  auto table = make<TableView>(QRectF(0, margin, view().width(), height));
  table->rowHeight = rowHeight;
  table->source = this;
  table->reloadData();
  table->selectRow(TableRow{0, currentHandRow()});
  view().addSubview(table);
}

int HandPositionTableViewController::tableViewNumberOfRowsInSection(TableView&, int) {
  return std::size(kHandPositions);
}

Ref<TableCell> HandPositionTableViewController::tableViewCellForRow(TableView& table, TableRow row) {
  const HandPosition& position = kHandPositions[row.row];
  const double side = std::min(44., table.rowHeight - 2);
  auto picture = make<ImageView>(QRectF(12, (table.rowHeight - side) / 2, side, side));
  picture->setImage(imageNamed(position.image, {side, side}));
  auto label = make<Label>(QRectF(side + 24, 0, 200, table.rowHeight));
  label->setFont(systemFont(17));
  label->setText(tr(position.name));
  auto cell = make<TableCell>(table.rowHeight);
  cell->addSubview(picture);
  cell->addSubview(label);
  return cell;
}

void HandPositionTableViewController::tableViewDidSelectRow(TableView&, TableRow row) {
  const Handedness value = kHandPositions[row.row].value;
  const bool rejects = QuilloraStylusState::shared().palmRejection = value != Handedness::Unknown;
  TouchManager::GetTouchManager().setTouchRejectionEnabled(rejects);
  if (rejects) TouchManager::GetTouchManager().setHandedness(value);
}

// --- Writing style --------------------------------------------------------------------------------------------------

void QuilloraWritingStyleViewController::loadView() {
  constexpr double kWidth = 300, kStrip = 48;
  const auto styles = JotStylusManager::sharedInstance().writingStyleViewController();
  const double top = !styles ? 0 : app().device.isPhone() ? 202 : 352;
  setView(make<View>(QRectF(0, 0, kWidth, top + kStrip)));
  if (styles) {
    addChild(styles);
    styles->view().setFrame({0, 0, kWidth, top});
    view().addSubview(styles->viewRef());
  }
  auto label = make<Label>(QRectF(20, top, 200, kStrip));
  label->setText(tr("Enable"));
  auto toggle = make<Switch>();
  toggle->setCenter({kWidth - 20 - toggle->width() / 2, top + kStrip / 2});
  toggle->setOn(QuilloraStylusState::shared().palmRejection);
  toggle->on(Control::ValueChanged, this, "enable",
             [toggle = toggle.get()] { QuilloraStylusState::shared().palmRejection = toggle->on(); });
  view().addSubview(label);
  view().addSubview(toggle);
}
