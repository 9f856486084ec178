#pragma once
// The outside facts, in one object. Nothing reads the real screen, home folder or time behind its back;
// a test makes its own in a scratch folder, even two at once.

#include <QMarginsF>
#include <QSizeF>
#include <QString>
#include <QStringList>
#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <typeinfo>

#include "services/base.h"
#include "services/bundle.h"
#include "services/defaults.h"
#include "services/files.h"
#include "services/loop.h"
#include "services/notices.h"
#include "services/sounds.h"

enum class Idiom { Tablet, Phone };

struct Device {
  Idiom idiom = Idiom::Tablet;
  QSizeF screen{1024, 768};  // points; takes the shape of the window, which scales it
  double scale = 2;          // pixels a point
  QMarginsF safeArea;
  QString name, vendorId, model, systemName, systemVersion, country;
  QStringList languages;
  bool forceTouch = false, dark = false;
  bool isPhone() const { return idiom == Idiom::Phone; }
  void become(Idiom kind) {  // the size of the logical screen goes with it
    idiom = kind;
    screen = kind == Idiom::Phone ? QSizeF(320, 568) : QSizeF(1024, 768);
  }
};

class App {
 public:
  struct Places {
    QString home;    // empty: the user's own folders
    QString assets;  // empty: beside the program
  };
  explicit App(const Places& places = {});
  ~App();
  App(const App&) = delete;

  Device device;
  Loop loop;  // outlives the members below
  Files files;
  Bundle bundle;
  Defaults defaults;
  Notices notices;
  std::unique_ptr<Sounds> sounds;
  std::mt19937_64 random;  // tests seed it

  // Every "shared instance" and every class-wide variable: made on first use, gone with the app, the last one first.
  // A constructor may take the app, and may ask for other shared instances.
  template <class T>
  T& shared() {
    if (auto made = shared_.find(&typeid(T)); made != shared_.end()) return *static_cast<T*>(made->second.get());
    std::shared_ptr<T> made;
    if constexpr (std::is_constructible_v<T, App&> && std::derived_from<T, Object>)
      made = make<T>(*this);
    else if constexpr (std::is_constructible_v<T, App&>)
      made = std::make_shared<T>(*this);
    else if constexpr (std::derived_from<T, Object>)
      made = make<T>();
    else
      made = std::make_shared<T>();
    shared_[&typeid(T)] = made;
    sharedOrder_.push_back(&typeid(T));
    return *made;
  }

  // The life cycle follows the application, not the window's focus.
  Signal<> willResignActive, didBecomeActive, didEnterBackground, willEnterForeground, willTerminate, memoryLow;
  bool inBackground() const { return inBackground_; }
  void setInBackground(bool background);

  // Work that must end before the application may: a save, a move. `expired` is called if it takes too long.
  int beginBackgroundTask(std::function<void()> expired = {});
  void endBackgroundTask(int task);
  bool hasBackgroundTasks() const { return !tasks_.empty(); }
  void giveUpBackgroundTasks();  // what they do may be lost

  // Closing: the application resigns, background tasks end, then `quit` is called. What takes longer than ten seconds
  // hears that it has expired, and `waiting` can say what is still being saved; the application goes on waiting.
  void close(std::function<void()> quit, std::function<void()> waiting = {});

 private:
  // By address: compared by name, two files' private types that are called alike would be one.
  std::map<const std::type_info*, std::shared_ptr<void>> shared_;
  std::vector<const std::type_info*> sharedOrder_;
  std::map<int, std::function<void()>> tasks_;
  int nextTask_ = 1;
  std::function<void()> quit_;
  bool inBackground_ = false;
};

App& app();  // the current app

// Makes an app the current one while it lives.
class Scope {
 public:
  explicit Scope(App& app);
  ~Scope();
  Scope(const Scope&) = delete;

 private:
  App* previous_;
};
