#pragma once
#include <QString>
#include <memory>

class App;
struct AudioOutput;

// Short sounds of the interface, and the loop of the tool in hand. This one is silent.
class Sounds {
 public:
  virtual ~Sounds() = default;
  virtual void play(const QString& name, const QString& type, double volume = 1) {}

  virtual void setLoops(const QStringList& paths) {}  // forward and, perhaps, backward
  virtual void setLoopVolume(double volume) {}
  virtual void reverseLoop() {}
};

// Plays on the loudspeaker, or another output. A missing file or device is silence.
std::unique_ptr<Sounds> audibleSounds(App& app);
std::unique_ptr<Sounds> audibleSounds(App& app, const AudioOutput& output);
