#pragma once
// The pictures of dabs: files, or discs with a blurred rim.

#include <string>
#include <vector>

#include "engine/gl/texture.h"

namespace engine {

struct DabPictures {
  std::string name;  // what they were made for
  std::vector<TexturePtr> textures;
  float scale = 1;   // side of the texture ÷ diameter of the dab in it
  float filled = 1;  // middle part of the texture's side outside of which there is nothing
};

// `name` is a list of files with ':' between them, or "brushDab:BLUR", a disc for dabs of that width in canvas points.
// What is there already is kept when it is the same.
void LoadDabPictures(DabPictures&, const std::string& name, float width, float contentScale);

// A disc in the middle of a square whose side is a power of two. Sizes in pixels; `sigma` is the blur of its rim.
struct DabImage {
  Image image;   // one channel
  int used = 0;  // side of the middle part that is not empty
};
DabImage MakeDabImage(int diameter, float sigma);

}  // namespace engine
