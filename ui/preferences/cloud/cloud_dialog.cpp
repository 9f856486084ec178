#include "ui/preferences/cloud/cloud_dialog.h"

#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kInset = 24, kPicture = 132, kButtons = 52, kCorner = 20;

struct Question {
  const char* picture;
  QString title, text, confirm, cancel;
};

Question questionOf(QuilloraICloudDialogViewController::Variant variant, const QString& folder) {
  using enum QuilloraICloudDialogViewController::Variant;
  if (variant == Sync)
    return {"iCloudSync.inCloud", tr("Keep your drawings in the cloud?"),
            tr("Your folders move into the cloud folder. The program that keeps it in step brings them to your other "
               "devices."),
            tr("Use the cloud"), tr("Cancel")};
  if (variant == Unsync && !folder.isEmpty())
    return {"iCloudSync.folder.notInCloud", tr("Bring “%1” back to this device?").arg(folder),
            tr("The folder leaves the cloud, and your other devices no longer see it."), tr("Bring it back"),
            tr("Cancel")};
  if (variant == Unsync)
    return {"iCloudSync.folder.notInCloud", tr("Bring your drawings back to this device?"),
            tr("What this device has made leaves the cloud, and your other devices no longer see it. Their own folders "
               "stay there."),
            tr("Bring them back"), tr("Cancel")};
  return {"iCloudSync.shareCloud", tr("Show your folders on your other devices?"),
          tr("You can change this for each folder, with the cloud on its cover."), tr("Show them"), tr("Not now")};
}

Ref<Label> makeText(const QString& text, const QFont& font, double y, double width) {
  auto label = make<Label>();
  label->setLook({.font = font, .alignment = Qt::AlignCenter, .lines = 0});
  label->setText(text);
  label->setFrame({kInset, y, width - 2 * kInset, std::ceil(label->sizeThatFits({width - 2 * kInset, 1000}).height())});
  return label;
}
}  // namespace

void QuilloraICloudDialogViewController::callVariant(Variant variant, Action confirm, Action cancel,
                                                     const QString& folder) {
  presentOnTop(make<QuilloraICloudDialogViewController>(variant, std::move(confirm), std::move(cancel), folder),
               Presentation::FormSheet, true);
}

QuilloraICloudDialogViewController::QuilloraICloudDialogViewController(Variant variant, Action confirm, Action cancel,
                                                                       QString folder)
    : variant_(variant),
      folder_(std::move(folder)),
      completionHandlerConfirm_(std::move(confirm)),
      completionHandlerCancel_(std::move(cancel)) {}

void QuilloraICloudDialogViewController::loadView() {
  const Question question = questionOf(variant_, folder_);
  const double width = std::min(380.0, app().device.screen.width() - 48);  // a sheet gets no more
  auto picture = make<ImageView>(imageNamed(question.picture, {kPicture, kPicture}));
  picture->setCenter({width / 2, kPicture / 2 + 8});
  const auto title = makeText(question.title, systemFont(17, 600), kPicture, width);
  const auto text = makeText(question.text, systemFont(15), title->frame().bottom() + 8, width);
  const double y = text->frame().bottom() + kInset;

  auto panel = make<View>(QRectF(0, 0, width, y + kButtons));
  dressPanel(*panel);
  panel->setCornerRadius(kCorner);
  const auto cancel = makeTextButton(question.cancel, {0, y, width / 2, kButtons}, Qt::AlignCenter);
  const auto confirm = makeTextButton(question.confirm, {width / 2, y, width / 2, kButtons}, Qt::AlignCenter, true);
  cancel->on(Control::UpInside, this, "cancel", [this] { OnCancel(); });
  confirm->on(Control::UpInside, this, "confirm", [this] { OnConfirm(); });
  for (const Ref<View>& part : QList<Ref<View>>{picture, title, text, cancel, confirm, makeHairline({0, y, width, 1}),
                                                makeHairline({width / 2, y, 1, kButtons})})
    panel->addSubview(part);
  setView(panel);
}

void QuilloraICloudDialogViewController::answer(Action action) {
  if (std::exchange(answered_, true)) return;
  const auto self = shared_from_this();
  dismiss(true);  // first: the action may present the next question, which must not leave with this one
  if (action) action();
}
