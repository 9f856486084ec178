#pragma once
// A controller owns a view, which is built on first use. Appearance follows the window: most panels are shown by adding
// controller.view() somewhere. Some callers also send the four calls by hand; a step counts only in its turn.

#include "kit/view.h"

// Sheets keep their own size, and are centred on tracing paper.
enum class Presentation { FullScreen, OverFullScreen, PageSheet, FormSheet };

class Controller : public Object {
 public:
  explicit Controller(QString interfaceName = {});
  ~Controller() override;

  View& view();
  Ref<View> viewRef() {
    view();
    return view_;
  }
  bool isViewLoaded() const { return view_ != nullptr; }
  void setView(Ref<View> view);  // null drops it
  virtual void loadView();       // the interface registered under the name, else an empty view
  virtual void viewDidLoad() {}
  virtual void needsViewUnload() { setView(nullptr); }

  void viewWillAppear(bool animated);
  void viewDidAppear(bool animated);
  void viewWillDisappear(bool animated);
  void viewDidDisappear(bool animated);

  Controller* parent() const { return parent_; }
  const QList<Ref<Controller>>& children() const { return children_; }
  void addChild(Ref<Controller> controller);
  void removeFromParent();

  void present(Ref<Controller> controller, Presentation style, bool animated, std::function<void()> done = {});
  void dismiss(bool animated, std::function<void()> done = {});  // what it presents, else itself
  Controller* presented() const { return presented_.get(); }
  Controller* presenting() const { return presenting_; }
  // The keys, while it is presented and on top.
  virtual void escapePressed() { dismiss(true); }
  virtual void returnPressed() {}

 protected:
  virtual void onViewWillAppear() {}
  virtual void onViewDidAppear() {}
  virtual void onViewWillDisappear() {}
  virtual void onViewDidDisappear() {}

 private:
  friend class View;
  // Tells every controller whose view is in this tree.
  static void tell(View& tree, void (Controller::*step)(bool animated));
  enum class Appearance { Gone, Appearing, Shown, Disappearing };
  QString interfaceName_;
  Ref<View> view_;
  Controller* parent_ = nullptr;
  Controller* presenting_ = nullptr;
  QList<Ref<Controller>> children_;
  Ref<Controller> presented_;
  Ref<View> overlay_;  // lies over everything behind the view while it is presented
  Appearance appearance_ = Appearance::Gone;
};

// Over everything that is presented already. It leaves by its own dismiss().
void presentOnTop(Ref<Controller> controller, Presentation style, bool animated, std::function<void()> done = {});

// An interface is a builder that sets the owner's outlets, tags and actions and returns the top-level views in order.
// Register them from one function per subject: a static library loses static initialisers.
using InterfaceBuilder = std::function<QList<Ref<View>>(Object* owner)>;
void addInterface(const QString& name, InterfaceBuilder build);
QList<Ref<View>> loadInterface(const QString& name, Object* owner);
