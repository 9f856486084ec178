#pragma once
#include <QString>
#include <memory>

// One-shot sounds of the interface. A missing file or device is silence.
class Sounds {
 public:
  Sounds();
  virtual ~Sounds();
  virtual void play(const QString& name, const QString& type, double volume = 1);

 private:
  struct Player;
  std::unique_ptr<Player> player_;
};
