#include "ui/preferences/panel/preferences_page.h"

#include "services/language_manager.h"
#include "ui/common/look.h"
#include "ui/preferences/panel/preference_cells.h"

namespace {

const PreferenceItem& itemAt(TableRow row) { return preferenceItems()[row.section].rows[row.row]; }
bool isLanguage(const PreferenceItem& item) { return item.preference == "currentLanguageKey"; }

}  // namespace

PreferencesPage::PreferencesPage(QRectF frame, Host host) : TableView(frame), host_(std::move(host)) {
  source = this;
  const double top = app().device.isPhone() ? 0 : 20;  // there the close button stands above
  setContentInset({0, top, 0, 20});
  setContentOffset({0, -top});
}

int PreferencesPage::numberOfSectionsInTableView(TableView&) { return int(preferenceItems().size()); }

int PreferencesPage::tableViewNumberOfRowsInSection(TableView&, int section) {
  return int(preferenceItems()[section].rows.size());
}

double PreferencesPage::tableViewHeightForRow(TableView&, TableRow row) {
  return QuilloraPreferenceCell::heightOf(itemAt(row));
}

Ref<TableCell> PreferencesPage::tableViewCellForRow(TableView&, TableRow row) {
  const PreferenceItem& item = itemAt(row);
  if (item.type == PreferenceItem::Type::Slider) return make<QuilloraPreferenceSliderCell>(item);
  if (item.type == PreferenceItem::Type::Popup)
    return make<QuilloraPreferencePopupCell>(item,
                                             isLanguage(item) ? LanguageManager::currentLanguageShortString() : "");
  auto cell = make<QuilloraPreferenceSwitchCell>(item);
  if (item.preference == "QuilloraInfoEnableColoringBooks" && !host_.canDisplayColoringBookPreference()) cell->forbid();
  return cell;
}

Ref<View> PreferencesPage::tableViewViewForHeaderInSection(TableView&, int section) {
  const QString& title = preferenceItems()[section].title;
  auto header = make<View>(QRectF(0, 0, width(), title.isEmpty() ? 10 : 54));
  auto label = makeTitle(tr(title), {QuilloraPreferenceCell::kMargin, 0, 280, header->height()});
  label->setFont(systemFont(20, 600));
  header->addSubview(label);
  return header;
}

void PreferencesPage::tableViewDidSelectRow(TableView&, TableRow row) {
  selectRow({});
  if (isLanguage(itemAt(row))) host_.changeLangage();
}
