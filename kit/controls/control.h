#pragma once
// What can be pressed, and the plain views that show a text or a picture.

#include "kit/input/touch.h"
#include "kit/paint/text.h"

class Control : public View {
 public:
  using View::View;
  enum State { Normal = 0, Highlighted = 1, Disabled = 2, Selected = 4 };  // bits
  enum Event {
    Down = 1,
    DragInside = 2,
    DragOutside = 4,
    UpInside = 8,
    UpOutside = 16,
    Cancel = 32,
    ValueChanged = 64,
    EditingBegan = 128,
    EditingChanged = 256,
    EditingEnded = 512,
    DownRepeat = 1024
  };

  bool enabled() const { return enabled_; }
  void setEnabled(bool enabled);  // a disabled control isn't hit, so the touch reaches what lies behind
  bool selected() const { return selected_; }
  void setSelected(bool selected);
  bool highlighted() const { return highlighted_; }
  void setHighlighted(bool highlighted);
  int state() const {
    return (highlighted_ ? Highlighted : 0) | (enabled_ ? 0 : Disabled) | (selected_ ? Selected : 0);
  }
  Signal<> highlightedChanged;

  // An action takes nothing, the sender, or the sender and the touch event. Actions run in the order added.
  // "Inside" reaches 70 points beyond the frame during a drag.
  template <class T, class F>
  void on(int events, T* target, const char* name, F action) {
    if constexpr (std::is_member_function_pointer_v<F>) {
      addAction(events, target, name, [target, action](Control& sender, const TouchEvent* event) {
        if constexpr (std::is_invocable_v<F, T*>)
          (target->*action)();
        else if constexpr (std::is_invocable_v<F, T*, Control&>)
          (target->*action)(sender);
        else
          (target->*action)(sender, event);
      });
    } else {
      addAction(events, target, name, [action](Control& sender, const TouchEvent* event) mutable {
        if constexpr (std::is_invocable_v<F>)
          action();
        else if constexpr (std::is_invocable_v<F, Control&>)
          action(sender);
        else
          action(sender, event);
      });
    }
  }
  void off(Object* target, const char* name = nullptr, int events = -1);
  QList<Object*> allTargets() const;
  QStringList actionsForTarget(Object* target, int events = -1) const;
  void sendActions(int events, const TouchEvent* event = nullptr);

  View* hitTest(QPointF point) override;

 protected:
  virtual void stateChanged();  // redraws
  virtual bool beginTracking(Touch&) { return true; }
  virtual bool continueTracking(Touch&) { return true; }
  virtual void endTracking(Touch&) {}
  virtual void cancelTracking() {}
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;

 private:
  using Action = std::function<void(Control&, const TouchEvent*)>;
  struct Entry {
    int events;
    Weak<Object> alive;
    Object* target;
    QString name;
    Action action;
  };
  void addAction(int events, Object* target, const char* name, Action action);
  std::vector<std::shared_ptr<Entry>> actions_;
  Weak<Touch> tracked_;
  bool enabled_ = true, selected_ = false, highlighted_ = false;
};

class Label : public View {
 public:
  explicit Label(QRectF frame = {});
  StyledText text() const { return renewed(text_); }
  void setText(const StyledText& text);
  TextLook look() const { return look_; }
  void setLook(const TextLook& look);
  void setFont(const QFont& font);
  void setTextColor(const QColor& color);
  void setAlignment(Qt::Alignment alignment);
  void setNumberOfLines(int lines);
  void drawRect(QPainter& painter) override;
  QSizeF sizeThatFits(QSizeF limit) const override;
  void didMoveToWindow() override;

 private:
  StyledText text_;
  TextLook look_;
};

class ImageView : public View {
 public:
  explicit ImageView(QRectF frame = {});
  explicit ImageView(const Image& image);  // as large as the picture
  Image image() const { return image_; }
  void setImage(const Image& image);
  Image highlightedImage() const { return highlightedImage_; }
  void setHighlightedImage(const Image& image);
  void setHighlighted(bool highlighted);
  void play(const QList<Image>& frames, double seconds, int times = 0);  // 0: until stop()
  void stop();
  void drawRect(QPainter& painter) override;
  QSizeF sizeThatFits(QSizeF limit) const override;

 private:
  Image image_, highlightedImage_;
  QList<Image> frames_;
  int frame_ = 0, timesLeft_ = 0;
  bool highlighted_ = false;
};

// Looks are kept per state; one that is missing is taken from Normal. A picture without one for Highlighted or Disabled
// is drawn at 50 % or 35 %.
class Button : public Control {
 public:
  explicit Button(QRectF frame = {});
  void setTitle(const StyledText& title, int state = Normal);
  void setTitleColor(const QColor& color, int state = Normal);
  virtual void setImage(const Image& image, int state = Normal);
  virtual void setBackgroundImage(const Image& image, int state = Normal);
  StyledText titleForState(int state) const;
  Image imageForState(int state) const;
  Image backgroundImageForState(int state) const;
  Label& titleLabel() { return *titleLabel_; }
  ImageView& imageView() { return *imageView_; }
  QMarginsF contentInsets;  // around picture and title
  Qt::Alignment contentAlignment = Qt::AlignCenter;
  void layoutSubviews() override;
  void drawRect(QPainter& painter) override;
  QSizeF sizeThatFits(QSizeF limit) const override;

 protected:
  void stateChanged() override;

 private:
  std::map<int, StyledText> titles_;
  std::map<int, QColor> colors_;
  std::map<int, Image> images_, backgrounds_;
  Ref<Label> titleLabel_;
  Ref<ImageView> imageView_;
};
