#pragma once
// Finding what the user sees, and putting one controller into another.

#include "kit/controller.h"

Window* activeKeyWindow();  // none while the application is in the background
Controller* rootViewController();
Controller* topViewController(Controller* from);  // the last of those that present each other

void embed(Controller& parent, const Ref<Controller>& child, View& container);

// `handler` is told the title of the button. An empty second title: there is one button.
void showAlert(const QString& title, const QString& message, const QString& actionTitle,
               const QString& secondActionTitle = {}, std::function<void(const QString&)> handler = {});

// Loads the interface that is registered under the name of its own class.
class LoadableViewController : public Controller {
 public:
  void loadView() override;
};
using LoadableViewController_C = LoadableViewController;  // as the screens of the launch call it
