#include "services/app.h"

#include <QLocale>
#include <QSysInfo>
#include <QUuid>
#include <atomic>

#include "services/deferred_delete.h"

namespace {

std::atomic<App*> current = nullptr;  // workers ask for it, too

constexpr double kPatience = 10;  // seconds for background tasks, before they hear that they take too long

Device thisDevice() {
  Device device;
  device.name = QSysInfo::machineHostName();
  device.model = QSysInfo::currentCpuArchitecture();
  device.systemName = QSysInfo::productType();
  device.systemVersion = QSysInfo::productVersion();
  device.country = QLocale::territoryToCode(QLocale::system().territory());
  device.languages = QLocale::system().uiLanguages();
  return device;
}

Device imaginedDevice() {
  Device device;
  device.name = "Tablet";
  device.model = "imagined";
  device.systemName = "test";
  device.systemVersion = "1";
  device.country = "US";
  device.languages = QStringList{"en"};
  return device;
}

// Stays the same for this installation.
QString kept(Defaults& defaults, const char* key, const QString& first) {
  if (defaults.stringForKey(key).isEmpty()) defaults.set(key, first);
  return defaults.stringForKey(key);
}

}  // namespace

App::App(const Places& places)
    : device(places.home.isEmpty() ? thisDevice() : imaginedDevice()),
      files(loop, places.home),
      bundle(places.assets),
      defaults(loop, files.library + "/Preferences/com.morvane.quillorapro.plist"),
      notices(loop),
      sounds(places.home.isEmpty() ? audibleSounds(*this) : std::make_unique<Sounds>()),
      random(std::random_device()()) {
  Scope scope(*this);
  device.vendorId = kept(defaults, "vendorIdentifier", QUuid::createUuid().toString(QUuid::WithoutBraces));
  device.name = kept(defaults, "deviceName", device.name);  // folders carry it; a network may give the host another one
  bundle.setPreferredLanguages(device.languages);
}

App::~App() {
  Scope scope(*this);
  loop.waitForWorkers();
  while (!sharedOrder_.empty()) {
    auto last = sharedOrder_.back();
    sharedOrder_.pop_back();
    auto leaving = shared_.extract(last);  // it may still ask for the older ones
  }
  deferred_delete::empty();
  defaults.synchronize();
}

void App::setInBackground(bool background) {
  if (background == inBackground_) return;
  if (background) {
    willResignActive();
    inBackground_ = true;
    didEnterBackground();
  } else {
    willEnterForeground();
    inBackground_ = false;
    didBecomeActive();
  }
}

int App::beginBackgroundTask(std::function<void()> expired) {
  tasks_[nextTask_] = std::move(expired);
  return nextTask_++;
}

void App::endBackgroundTask(int task) {
  if (tasks_.erase(task) == 0 || !tasks_.empty() || !quit_) return;
  loop.post([this] {  // unless the end of one task has begun another
    if (quit_ && tasks_.empty()) std::exchange(quit_, {})();
  });
}

void App::giveUpBackgroundTasks() {
  tasks_.clear();
  endBackgroundTask(beginBackgroundTask());
}

void App::close(std::function<void()> quit, std::function<void()> waiting) {
  if (quit_) return;
  inBackground_ ? willResignActive() : setInBackground(true);  // what couldn't be saved then gets another chance
  willTerminate();
  defaults.synchronize();
  quit_ = std::move(quit);
  endBackgroundTask(beginBackgroundTask());  // so that one way leads to the end, with tasks or without
  loop.after(kPatience, nullptr, nullptr, [this, waiting = std::move(waiting)] {
    if (!quit_) return;
    for (auto& [task, expired] : std::map(tasks_))
      if (expired && tasks_.contains(task)) expired();
    if (waiting && quit_ && !tasks_.empty()) waiting();
  });
}

App& app() {
  App* const now = current;
  if (!now) qFatal("No App is current: make one, and a Scope for it.");
  return *now;
}

Loop& loop() { return app().loop; }

Scope::Scope(App& app) : previous_(current.exchange(&app)) {}
Scope::~Scope() { current = previous_; }
