#include "document/drawing/save_on_worker.h"

#include "document/drawing_host.h"
#include "services/loop.h"

namespace {
constexpr double kPatience = 30;  // seconds
}

void saveOnWorker(std::function<void()> write, std::function<void()> done) {
  const auto writing = make<Object>();  // the message goes with it
  loop().after(kPatience, writing.get(), nullptr, [] {
    tell({.text = "The disk takes very long to save your drawing. Check that it is well connected."});
  });
  loop().work(Priority::Save, std::move(write), [writing, done = std::move(done)] {
    loop().cancel(writing.get());
    done();
  });
}
