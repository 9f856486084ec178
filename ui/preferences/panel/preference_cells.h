#pragma once
// The three kinds of rows on the preferences page. Each shows one user default and writes it; whoever cares listens to
// the user defaults. A row's control is named by the row's title.

#include "kit/controls/table.h"
#include "kit/controls/widgets.h"
#include "ui/preferences/panel/preference_items.h"

class QuilloraPreferenceCell : public TableCell {
 public:
  static constexpr double kMargin = 20;
  static double heightOf(const PreferenceItem& item);

 protected:
  explicit QuilloraPreferenceCell(const PreferenceItem& item);
  void store(const QVariant& value) const;
  Ref<Label> addValueLabel(QRectF frame, double fontSize);

  const PreferenceItem item_;
};

class QuilloraPreferenceSwitchCell : public QuilloraPreferenceCell {
 public:
  explicit QuilloraPreferenceSwitchCell(const PreferenceItem& item);
  void forbid();  // it only shows the value

 private:
  void changeValue();
  void showValue(bool animated);
  const Ref<Switch> control_;
};

class QuilloraPreferenceSliderCell : public QuilloraPreferenceCell {
 public:
  explicit QuilloraPreferenceSliderCell(const PreferenceItem& item);
  static QString valueText(const QString& preference, double value);

 private:
  const Ref<Slider> slider_;
  const Ref<Label> valueLabel_;
};

// Its table hears of a tap.
class QuilloraPreferencePopupCell : public QuilloraPreferenceCell {
 public:
  QuilloraPreferencePopupCell(const PreferenceItem& item, const QString& value);
};
