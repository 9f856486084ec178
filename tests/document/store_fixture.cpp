#include "tests/document/store_fixture.h"

#include <QDirIterator>
#include <QFile>

#include "engine/engine.h"
#include "tests/support/offscreen.h"

namespace {

constexpr int width = 64, height = 48;

Offscreen& surface() {
  static Offscreen surface(width, height);
  return surface;
}

}  // namespace

TestHost::TestHost() {
  surface().Bind();
  Engine_SetHost({.assets = Offscreen::Assets(), .log = [](auto, auto) {}});
  Engine_Reset();
}

TestHost::~TestHost() { Engine_Reset(); }

void TestHost::resetWithDocumentSize(QSizeF newSize) {
  size = newSize;
  Engine_Reset();
  surface().Bind();
  Engine_OnSurfaceCreated(int(size.width()), int(size.height()), 1, 1);
  Engine_OnSurfaceChanged(width, height, 1, 1);
  Engine_SetFrame(0, 0, width, height);
}

void TestHost::display() { Engine_OnDrawFrame(); }

StoreFixture::StoreFixture() : app({.home = home_.path()}) { begin(); }
StoreFixture::StoreFixture(const QString& home, Idiom idiom) : app({.home = home}) {
  app.device.become(idiom);
  begin();
}

void StoreFixture::begin() {
  app.device.screen = {width, height};
  app.device.scale = 1;
  drawingHost().layers = host;
  drawingHost().canvas = host;
  drawingHost().screen = host;
  store = QuilloraFileManager::fileManager();
}

Bytes StoreFixture::pixels(QSizeF size, int seed) {
  std::vector<std::uint8_t> data(size_t(size.width()) * size_t(size.height()) * 4);
  for (size_t i = 0; i < data.size(); i += 4) {
    int alpha = int(i / 4 + size_t(seed)) % 256;
    for (size_t c = 0; c < 3; ++c) data[i + c] = std::uint8_t((int(i) * 7 + seed * int(c + 3)) % (alpha + 1));
    data[i + 3] = std::uint8_t(alpha);
  }
  return makeBytes(std::move(data));
}

void StoreFixture::paint(int layer, int seed) {
  Engine_SetLayerBaseRawData(layer, pixels(host->size, seed), {});
  host->display();
  QuilloraDocument::currentDocument()->modifiedLayers.insert(layer);
  ++drawingOnCanvas().stackedEvents;
}

Bytes StoreFixture::layerPixels(int layer) {
  Bytes result;
  Engine_GetLayerCurrentRawData(layer, hostAnswer("onLayerRawDataReady", [&](int, Bytes rgba) { result = rgba; }),
                                int(host->size.width()), int(host->size.height()), 0);
  Engine_RequestFlush();
  host->display();
  return result;
}

bool StoreFixture::save() {
  bool result = false;
  store->saveWithSynchronization(false, [&](bool saved) { result = saved; });
  settle();
  return result;
}

bool StoreFixture::open(int index) {
  bool result = false;
  store->loadAtPath({}, index, [&](bool opened) { result = opened; });
  settle();
  return result;
}

bool StoreFixture::startNew() {
  bool result = false;
  store->newFile(false, [&](bool started) { result = started; });
  settle();
  return result;
}

QString StoreFixture::drawing(int seed) {
  if (!startNew()) return {};
  paint(1, seed);
  return save() ? QuilloraDocument::currentDocument()->fileURL() : QString();
}

QStringList packagesIn(const QString& folder) { return QDir(folder).entryList({"*.qlk", "*.vkq"}, QDir::Dirs); }

QByteArray contentOf(const QString& directory) {
  QStringList files;
  QDirIterator all(directory, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
  while (all.hasNext()) files.append(all.next());
  files.sort();
  QByteArray content;
  for (const QString& path : files)
    if (QFile file(path); file.open(QIODevice::ReadOnly))
      content += path.mid(directory.size()).toUtf8() + '\n' + file.readAll() + '\n';
  return content;
}
