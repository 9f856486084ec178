#pragma once
// Small questions in a popover above or below a control: one or two switches, or two options. They have no help key
// and aren't counted. A handler answers whether the popover is to close.

#include "kit/controls/popover.h"
#include "kit/controls/widgets.h"

class QuilloraHelpPopupSwitchView;

struct SwitchChoice {
  QString title, content;
  bool value = false;
  Image onImage, offImage;
  std::function<bool(QuilloraHelpPopupSwitchView&, Switch& sender)> handler;
};

class SwitchRow : public View {
 public:
  SwitchRow(QRectF frame, const SwitchChoice& choice);
  void setOn(bool on, bool animated = false);  // with its picture; the handler isn't run
  void showImage();                            // for the state of the switch
  void setSwitchHidden(bool hidden);           // the texts take its room
  void layoutSubviews() override;

  const Ref<Switch> popupSwitch;
  const Ref<Label> popupTitle, popupTextContent;

 private:
  Ref<ImageView> imageView_;
  Image onImage_, offImage_;
};

class QuilloraHelpPopupSwitchView : public View {
 public:
  explicit QuilloraHelpPopupSwitchView(const SwitchChoice& first, const std::optional<SwitchChoice>& second = {});
  Ref<SwitchRow> row, accessoryRow;  // the second may be missing
  Weak<Popover> popover;

 private:
  Ref<SwitchRow> addRow(const SwitchChoice& choice, double y);
};

class QuilloraHelpPopupTwoLinesView : public View {
 public:
  using Handler = std::function<bool()>;
  QuilloraHelpPopupTwoLinesView(const QString& title, const QString& option0, const QString& option1, int value,
                                Handler action0, Handler action1);
  Weak<Popover> popover;

 private:
  void addOption(int index, const QString& title, bool chosen, Handler action);
};

// `frame` lies in `view`.
Ref<QuilloraHelpPopupSwitchView> showSwitchPopup(QRectF frame, View& view, const SwitchChoice& first,
                                                 const std::optional<SwitchChoice>& second = {});
Ref<QuilloraHelpPopupTwoLinesView> showTwoLinesPopup(QRectF frame, View& view, const QString& title,
                                                     const QString& option0, const QString& option1, int value,
                                                     QuilloraHelpPopupTwoLinesView::Handler action0,
                                                     QuilloraHelpPopupTwoLinesView::Handler action1);
