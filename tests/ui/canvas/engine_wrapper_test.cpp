#include "ui/canvas/engine_wrapper.h"

#include "tests/ui/canvas/layer_hand.h"

namespace {

struct LayersTest : CanvasStage {
  // The drawing as the mirror says it should look, made of the engine's layers.
  QImage asMirrored() {
    QImage all(kWidth, kHeight, QImage::Format_ARGB32_Premultiplied);
    all.fill(Qt::transparent);
    for (int i = 0; i < bridge().numberOfLayers(); ++i) {
      const LayerSettings& layer = bridge().layersInfo()[i];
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

  // To the beginning and back: the layer in hand comes along.
  std::vector<std::pair<int, QImage>> states;
  for (; Engine_CanUndo(); view->undo(), view->display()) states.emplace_back(bridge().currentLayerIndex(), asDrawn());
  for (; Engine_CanRedo(); states.pop_back()) {
    view->redo();
    view->display();
    ASSERT_EQ(bridge().currentLayerIndex(), states.back().first) << states.size() << " after" << hand.journal();
    ASSERT_EQ(bridge().currentLayerIndex(), Engine_GetCurrentLayerIndex());
    ASSERT_LE(largestDifference(asDrawn(), states.back().second), 6) << states.size() << " after" << hand.journal();
  }
}

TEST_F(LayersTest, UndoingALayerStepTakesTheLayerThatWasInHand) {
  for (int i = 0; i < 3; ++i) bridge().addLayer();
  view->display();
  const struct {
    const char* name;
    std::function<void()> step;  // as asked for, before a frame has run it
    int then;
  } cases[] = {{"add", [&] { bridge().addLayer(); }, 3},
               {"duplicate another", [&] { bridge().duplicateLayerAtIndex(3); }, 4},
               {"move", [&] { bridge().moveLayerFrom(2, 4); }, 4},
               {"move another", [&] { bridge().moveLayerFrom(4, 1); }, 1},
               {"merge", [&] { bridge().mergeLayerAtIndex(2, 1); }, 1},
               {"delete", [&] { bridge().deleteLayerAtIndex(2); }, 2},
               {"delete one below", [&] { bridge().deleteLayerAtIndex(1); }, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    bridge().setCurrentLayerIndex(2);
    c.step();
    bridge().setCurrentLayerIndex(c.then);
    view->display();
    for (const auto& [go, wanted] :
         {std::pair(&QuilloraView::undo, 2), {&QuilloraView::redo, c.then}, {&QuilloraView::undo, 2}}) {
      (*view.*go)();
      view->display();
      EXPECT_EQ(bridge().currentLayerIndex(), wanted);
      EXPECT_EQ(Engine_GetCurrentLayerIndex(), wanted);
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

TEST_F(LayersTest, TheCurrentLayerIsAlwaysOneThatIsThere) {
  for (int i = 0; i < 3; ++i) bridge().addLayer();
  view->display();
  const auto choose = [&](int index) {
    bridge().setCurrentLayerIndex(index);
    view->display();
    return bridge().currentLayerIndex();
  };
  EXPECT_EQ(choose(99), 4);
  EXPECT_EQ(choose(-5), 0);
  const struct { int current, deleted, then, left; } cases[] = {{2, 2, 2, 4}, {3, 1, 2, 3}, {1, 0, 1, 3}, {2, 2, 1, 2}};
  for (const auto& c : cases) {
    choose(c.current);
    bridge().deleteLayerAtIndex(c.deleted);
    view->display();
    EXPECT_EQ(bridge().currentLayerIndex(), c.then);
    EXPECT_EQ(Engine_GetCurrentLayerIndex(), c.then);
    EXPECT_EQ(Engine_GetLayerCount(), c.left);
  }
  for (int index : {-1, 2}) {
    bridge().setLayerHidden(true, index);
    EXPECT_FALSE(bridge().isLayerHiddenAtIndex(index));
  }
}

TEST_F(LayersTest, AStrokeStaysInItsPartOfTheMaskWhileTheMaskIsOn) {
  QByteArray halves(kWidth * kHeight * 4, '\xff');
  for (int i = 0; i < kWidth * kHeight; ++i)
    if (i % kWidth >= kWidth / 2) halves[4 * i] = 0;
  ShaderProgram_SetFolder("shaders~coloring/");
  bridge().setMaskPixels(halves);
  bridge().setMaskEnabled(true);
  const struct {
    std::function<void()> change;
    bool crosses;
  } cases[] = {{[] {}, false},
               {[&] { bridge().setMaskEnabled(false); }, true},
               {[&] { bridge().setMaskEnabled(true); }, false},
               {[&] { bridge().setMaskPixels({}); }, true},
               {[&] { bridge().setMaskPixels(halves); }, false},
               {[&] { bridge().setMaskFileName({}); }, true}};
  double y = 10;
  for (const auto& c : cases) {
    c.change();
    stage.drag({{20, y}, {180, y}}, 0.1);
    EXPECT_TRUE(isRed({60, int(y)}));
    EXPECT_EQ(isRed({140, int(y)}), c.crosses) << y;
    y += 20;
  }
}
