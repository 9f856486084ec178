#include "ui/tools/paper/paper_size_row.h"

#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/tools/tool_host.h"

namespace {
constexpr QSizeF kLetter{2640, 1920}, kA4{2800, 1980};

QSizeF nativeSize() {
  const QSizeF pixels = sceneOf(app().device) * app().device.scale;
  return pixels.width() < pixels.height() ? pixels.transposed() : pixels;
}

StyledText titleOf(const QString& name, QSizeF size) {
  StyledText title(name + "  ");
  title.runs.append(
      {QString("%1 × %2").arg(int(size.width())).arg(int(size.height())), systemFont(11), colorNamed("quiet")});
  return title;
}
}  // namespace

PaperSizeRow::PaperSizeRow(double width)
    : ChoiceRow(width, tr("Canvas size")), offered_{nativeSize(), kLetter, kA4}, customSize_(nativeSize()) {
  const QStringList names{tr("Native resolution"), tr("Letter"), tr("A4")};
  for (qsizetype index = 0; index < offered_.size(); ++index)
    add({}, {}, [this, index] { setPaperSize(offered_[index]); }).setTitle(titleOf(names[index], offered_[index]));
  add("bt.paper.size", {}, [this] { editCustomSize(); }).setName("size.custom");
  card_->delegate = this;
  setPaperSize(nativeSize());
}

void PaperSizeRow::setPaperSize(QSizeF size) {
  size_ = size;
  const int custom = int(offered_.size()), index = int(offered_.indexOf(size));
  if (index < 0) customSize_ = size;
  button(custom).setTitle(titleOf(tr("Custom"), customSize_));
  mark(index < 0 ? custom : index);
}

void PaperSizeRow::editCustomSize() {
  card_->setPixelSize(customSize_);
  toolHost()->presentViewController(card_, true);
}

void PaperSizeRow::customPaperSizeViewControllerDidEndEditing(QuilloraCustomPaperSizeViewController& card) {
  setPaperSize(card.pixelSize());
}
