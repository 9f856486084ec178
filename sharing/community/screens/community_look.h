#pragma once
// What the community's screens have in common.

#include "kit/controller.h"
#include "services/cloud/record.h"
#include "ui/common/look.h"

namespace community {

inline const QColor kGround(0xe6, 0xe6, 0xe6);
constexpr double kButton = 50;  // the side of the buttons under a drawing

// A wheel turns up and down. This is for what moves sideways. Strokes on a touchpad are never quite straight.
inline Wheel sideways(const Wheel& wheel) {
  const auto [x, y] = wheel.delta;
  return {wheel.point, {std::abs(x) < std::abs(y) ? y : x, 0}};
}

Ref<Label> addLabel(View& to, const StyledText& text, QRectF frame, const TextLook& look);
Ref<DrawingPimmButton> makeImportButton();
Ref<DrawingPimmButton> makeReportButton();

void tell(const QString& title, const QString& message);
void tellFailure(const Failure& failure);  // nothing, if there is none; asks for a password where that may help
void askAreYouSure(const QString& title, std::function<void()> yes);

void askForPassword(std::function<void()> then, const Failure& why = {});  // of the community's server

}  // namespace community

// A form on tracing paper, with Cancel and the button that goes on in its head.
class CommunityCard : public Controller {
 public:
  void displayAnimated();  // over everything
  void hideAnimatedWithCompletion(std::function<void()> done = {});

  virtual void ok() = 0;
  virtual void cancel() { hideAnimatedWithCompletion(); }
  void escapePressed() override { cancel(); }
  void returnPressed() override { ok(); }

 protected:
  void loadCard(QSizeF size, const QString& title, const QString& goOn);  // makes the view
  Ref<View> addCard(QSizeF size);
  bool isLeaving() const { return leaving_; }
  Ref<View> card_;

 private:
  bool leaving_ = false;
};
