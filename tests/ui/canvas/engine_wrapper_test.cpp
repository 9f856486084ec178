#include "ui/canvas/engine_wrapper.h"

#include "tests/ui/canvas/layer_hand.h"

namespace {

struct LayersTest : CanvasStage {
  // The drawing as the mirror says it should look, made of the engine's layers.
  QImage asMirrored() {
    QImage all(kWidth, kHeight, QImage::Format_ARGB32_Premultiplied);
    all.fill(Qt::transparent);
    for (int i = 0; i < bridge().numberOfLayers(); ++i) {
      const LayerInfo& layer = bridge().layers()[i];
      if (layer.hidden) continue;
      Engine_GetLayerCurrentRawData(i,
                                    hostAnswer("onLayerRawDataReady",
                                               [&](int, Bytes rgba) {
                                                 if (!rgba) return;
                                                 const QImage pixels(rgba->data(), kWidth, kHeight,
                                                                     QImage::Format_RGBA8888_Premultiplied);
                                                 blend(all, pixels.convertToFormat(QImage::Format_ARGB32_Premultiplied),
                                                       layer.blendMode, layer.opacity / 100);
                                               }),
                                    0, 0, 0);
      view->display();
    }
    return all;
  }
  QImage asDrawn() {
    QImage all;
    Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady",
                                        [&](Bytes rgba) {
                                          all = QImage(rgba->data(), kWidth, kHeight,
                                                       QImage::Format_RGBA8888_Premultiplied)
                                                    .convertToFormat(QImage::Format_ARGB32_Premultiplied);
                                        }),
                             0, 0, 0, 0);
    view->display();
    return all;
  }
};

}  // namespace

TEST_F(LayersTest, MirrorEqualsTheEngineAfterAnything) {
  LayerHand hand(*this, 7);
  for (int step = 0; step < 150; ++step) {
    hand.doSomething();
    bridge().dryIfNeeded();
    ASSERT_EQ(bridge().numberOfLayers(), Engine_GetLayerCount()) << hand.journal();
    ASSERT_EQ(bridge().currentLayerIndex(), Engine_GetCurrentLayerIndex()) << hand.journal();
    const QImage expected = asMirrored(), actual = asDrawn();
    if (largestDifference(expected, actual) > 6) {
      expected.save("mirror_expected.png");
      actual.save("mirror_actual.png");
      FAIL() << "The picture differs after" << hand.journal();
    }
  }
}

TEST_F(LayersTest, SliderMakesOneStep) {
  bridge().setLayerOpacity(70, 1, true);
  view->display();
  for (int percent : {60, 50, 40}) bridge().setLayerOpacity(percent, 1, false);
  bridge().setLayerOpacity(40, 1, true);
  view->display();
  view->undo();
  view->display();
  EXPECT_NEAR(bridge().layerOpacityAtIndex(1), 70, 0.01);
}
