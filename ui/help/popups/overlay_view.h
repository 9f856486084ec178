#pragma once
// The card of notices, toasts and questions: an icon, a title and a line below it; a help button, or a row of answers.

#include "ui/help/popups/help_popup.h"
#include "ui/help/popups/hint_views.h"

class QuilloraHelpPopupOverlayView : public QuilloraHelpPopupControl {
 public:
  QuilloraHelpPopupOverlayView(const QString& title, const QString& subtext, const Image& icon, HelpStyle style,
                               QuilloraHelpPopup::Action help = {});
  void addAnswer(const QString& title, QuilloraHelpPopup::Action action);  // the last one goes on
  void makeCompact();                                                      // as the body of an arrow box

  QSizeF sizeThatFits(QSizeF limit) const override;
  void layoutSubviews() override;

  const Ref<Label> titleLabel, subtextLabel;
  const Ref<ImageView> iconImage;

 private:
  struct Answer {
    Ref<Button> button;
    Ref<View> line;  // above the first, left of the second
  };
  QMarginsF textMargins() const;
  double answersHeight() const;

  HelpStyle style_;
  bool compact_ = false;
  Ref<Button> helpButton_;
  QList<Answer> answers_;
};
