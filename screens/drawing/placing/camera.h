#pragma once
// The device's camera, if it has one.

#include <QImage>
#include <functional>

#include "services/base.h"

// This one takes no pictures.
class Camera {
 public:
  virtual ~Camera() = default;
  virtual bool isAvailable() const { return false; }
  // What it sees follows until stop(). `failed` comes instead when it can't be had.
  virtual void start(std::function<void(const QImage&)> /*sees*/, std::function<void()> failed) { failed(); }
  virtual void stop() {}
};

class SystemCamera : public Camera {
 public:
  ~SystemCamera() override { stop(); }
  bool isAvailable() const override;
  void start(std::function<void(const QImage&)> sees, std::function<void()> failed) override;
  void stop() override;

 private:
  struct Session;
  Ref<Session> session_;
};
