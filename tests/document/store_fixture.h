#pragma once
// A store in a scratch folder, with the engine and the least of a canvas, a bridge and a screen around it.

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <map>
#include <vector>

#include "document/drawing_host.h"
#include "document/store/quillora_file_manager.h"
#include "services/app.h"

class TestHost : public Object, public DrawingLayers, public DrawingCanvas, public DrawingPresenter {
 public:
  TestHost();
  ~TestHost() override;

  int turned = 0;
  QSizeF size{64, 48};
  int longest = 1000;
  QStringList told;  // what the user has read
  std::function<void(double part)> whileComing;

  void configureNumberOfLayers(int count) override { drawingOnCanvas().layers = LayerList(count); }
  void setCurrentLayerIndex(int index) override { drawingOnCanvas().currentLayerIndex = index; }

  QSizeF drawableSize() const override { return {64, 48}; }
  QSizeF documentSize() const override { return size; }
  Orientation orientation() const override { return Orientation(turned); }
  int longestSide() const override { return longest; }
  void resetWithDocumentSize(QSizeF size) override;
  void display() override;

  void drawingIsComing(const QImage&, double part) override {
    if (whileComing) whileComing(part);
  }
  void tell(const Message& message) override { told.append(message.title + message.text); }
};

class StoreFixture {
  QTemporaryDir home_;

 public:
  StoreFixture();
  explicit StoreFixture(const QString& home, Idiom idiom = Idiom::Tablet);  // as after a new start of the program

  App app;
  Scope scope{app};
  Ref<TestHost> host = make<TestHost>();
  Ref<QuilloraFileManager> store;

  QString folder(int index = 0) const { return store->folderPath(index); }
  void settle() { app.loop.settle(); }

  // A picture that differs by `seed`, with every alpha.
  static Bytes pixels(QSizeF size, int seed);
  void paint(int layer, int seed);  // as a stroke would: the layer counts as changed
  Bytes layerPixels(int layer);
  bool save();
  bool open(int index);
  bool startNew();
  QString drawing(int seed);  // paints and saves a new one; its package

 private:
  void begin();
};

QStringList packagesIn(const QString& folder);
QByteArray contentOf(const QString& directory);  // names and bytes of everything in it
