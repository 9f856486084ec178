#pragma once
// A short knock of a phone's motor, for what the eye may miss under the finger.

#include <memory>

class QProcess;

// This one stays still.
class Haptics {
 public:
  virtual ~Haptics() = default;
  virtual void impact() {}
};

// Asks the session's feedback service, which obeys the user's profile. Without one nothing happens.
class SystemHaptics : public Haptics {
 public:
  SystemHaptics();
  ~SystemHaptics() override;
  void impact() override;

 private:
  std::unique_ptr<QProcess> client_;
};

void playImpact();  // on a phone; a tablet has no motor
