#include "ui/common/helpers/controllers.h"

#include <cxxabi.h>

#include <cstdlib>

#include "kit/controls/alert.h"
#include "services/app.h"

namespace {

QString plainClassName(const std::type_info& type) {
  const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                    std::free);
  return QString(name.get()).section("::", -1);
}

}  // namespace

Window* activeKeyWindow() { return app().inBackground() ? nullptr : keyWindow(); }

Controller* rootViewController() { return activeKeyWindow() ? activeKeyWindow()->rootViewController().get() : nullptr; }

Controller* topViewController(Controller* from) {
  return from && from->presented() ? topViewController(from->presented()) : from;
}

void embed(Controller& parent, const Ref<Controller>& child, View& container) {
  child->view().setFrame(container.bounds());
  container.addSubview(child->viewRef());
  parent.addChild(child);
}

void showAlert(const QString& title, const QString& message, const QString& actionTitle,
               const QString& secondActionTitle, std::function<void(const QString&)> handler) {
  const auto alert = make<QuilloraAlertView>(title, message);
  const auto addButton = [&](const QString& text) {
    alert->button(text, QuilloraAlertView::Normal, [handler, text] {
      if (handler) handler(text);
    });
  };
  addButton(actionTitle);
  if (!secondActionTitle.isEmpty()) addButton(secondActionTitle);
  alert->show();
}

void LoadableViewController::loadView() {
  const auto views = loadInterface(plainClassName(typeid(*this)), this);
  if (!isViewLoaded() && !views.isEmpty()) setView(views.first());
}
