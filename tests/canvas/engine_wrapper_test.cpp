#include "ui/canvas/engine_wrapper.h"

#include <random>

#include "tests/canvas/canvas_stage.h"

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
                                                       BlendMode(layer.blendMode), layer.opacity / 100);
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
  constexpr int kModes[] = {0, 1, 2, 4, 10};
  constexpr const char* kBrushes[] = {"marker.02", "watercolor.01", "ink.04", "smudge.01"};
  std::mt19937 random(7);
  auto any = [&](int count) { return int(random() % count); };
  std::string journal;
  for (int step = 0; step < 150; ++step) {
    const int count = bridge().numberOfLayers(), layer = any(count), other = any(count);
    const int what = any(13);
    journal += " " + std::to_string(what) + ":" + std::to_string(layer) + "," + std::to_string(other);
    switch (what) {
      case 0:
        if (count < 6) bridge().addLayer();
        break;
      case 1:
        if (count < 6) bridge().duplicateLayerAtIndex(layer);
        break;
      case 2:
        if (count > 2) bridge().deleteLayerAtIndex(layer);
        break;
      case 3:
        if (count > 2 && layer != other) bridge().mergeLayerAtIndex(layer, other);
        break;
      case 4:
        if (layer && other) bridge().moveLayerFrom(layer, other);
        break;
      case 5:
        bridge().setLayerHidden(any(2), layer);
        break;
      case 6:
        bridge().setLayerBlendMode(kModes[any(5)], layer);
        break;
      case 7:
        bridge().setLayerOpacity(30, layer, false);  // a slider on its way
        bridge().setLayerOpacity(20 + any(80), layer, true);
        break;
      case 8:
        bridge().setCurrentLayerIndex(layer);
        break;
      case 9:
      case 10: {
        if (!any(4)) choose(kBrushes[any(4)]);
        Engine_SetColor(any(2), any(2), any(2));
        const QPointF from(10 + any(180), 10 + any(100));
        stage.drag({from, from + QPointF(any(60) - 30, any(60) - 30)}, 0.05);
        break;
      }
      case 11:
        view->undo();
        break;
      case 12:
        view->redo();
        break;
    }
    view->display();
    bridge().dryIfNeeded();
    ASSERT_EQ(bridge().numberOfLayers(), Engine_GetLayerCount()) << journal;
    ASSERT_EQ(bridge().currentLayerIndex(), Engine_GetCurrentLayerIndex()) << journal;
    const QImage expected = asMirrored(), actual = asDrawn();
    if (largestDifference(expected, actual) > 6) {
      expected.save("mirror_expected.png");
      actual.save("mirror_actual.png");
      FAIL() << "The picture differs after" << journal;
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
