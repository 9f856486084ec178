#pragma once
// The drawing engine's OpenGL ES context: one for the program, apart from the window's, so that neither finds the
// other's settings. It shares textures with the window where there is one, and works without any window system.

class Gles {
 public:
  virtual ~Gles() = default;
  virtual void makeCurrent() = 0;
  virtual bool sharesWithWindow() const = 0;

  bool givesPixelsBack();  // a context whose display is gone may take every call, and do nothing

  static Gles* shared();  // null: this machine can't draw, the log says why
};
