#include "ui/preferences/panel/language_dialog.h"

#include "kit/controller.h"
#include "kit/localize.h"
#include "services/app.h"
#include "services/language_manager.h"
#include "ui/common/look.h"

namespace {

constexpr double kWidth = 272, kHead = 52, kRow = 44;

class LanguageDialog : public Controller {
 public:
  explicit LanguageDialog(std::function<void()> didChange) : didChange_(std::move(didChange)) {}

  void loadView() override {
    const QStringList names = LanguageManager::languageStrings();
    auto card = make<View>(QRectF(0, 0, kWidth, kHead + kRow * double(names.size())));
    card->setBackgroundColor(colorNamed("panel"));
    card->addSubview(makeTitle(tr("Language"), {16, 0, 160, kHead}));
    auto cancel = makeTextButton(tr("Cancel"), {kWidth - 96, 0, 80, kHead}, Qt::AlignRight);
    cancel->on(Control::UpInside, this, "cancel", [this] { dismiss(true); });
    card->addSubview(cancel);
    for (int index = 0; index < names.size(); ++index) addRow(*card, index, names[index]);
    setView(card);
  }

 private:
  void addRow(View& card, int index, const QString& name) {
    const QRectF frame(0, kHead + kRow * index, kWidth, kRow);
    const bool chosen = index == LanguageManager::currentLanguageIndex();
    auto row = makeTextButton(name, frame, Qt::AlignLeft, chosen);
    row->contentInsets = {16, 0, 16, 0};
    if (chosen) row->setBackgroundColor(colorNamed("blush")), row->setTitleColor(colorNamed("accent.table"));
    row->on(Control::UpInside, this, "choose", [this, index] {
      LanguageManager::saveLanguageByIndex(index);
      redrawInNewLanguage(keyWindow()->root());
      didChange_();
      dismiss(true);
    });
    card.addSubview(row);
    card.addSubview(makeHairline({frame.topLeft(), QSizeF(kWidth, 1)}));
  }

  const std::function<void()> didChange_;
};

}  // namespace

void showLanguageDialog(std::function<void()> didChange) {
  presentOnTop(make<LanguageDialog>(std::move(didChange)), Presentation::FormSheet, true);
}
