#pragma once
#include <QString>
#include <memory>

class App;

// One-shot sounds of the interface. This one is silent.
class Sounds {
 public:
  virtual ~Sounds() = default;
  virtual void play(const QString& name, const QString& type, double volume = 1) {}
};

// Plays the bundle's sounds on the loudspeaker. A missing file or device is silence.
std::unique_ptr<Sounds> audibleSounds(App& app);
