// Drawings saved while somebody works on them.

#include "document/drawing/current_paper.h"
#include "document/store/quillora_file_manager.h"
#include "tests/ui/canvas/layer_hand.h"

namespace {

struct SavingTest : CanvasStage {
  Ref<QuilloraFileManager> store;

  void SetUp() override {
    CanvasStage::SetUp();
    bridge().setReady(true);
    CurrentPaper::storeDefaults({}, {kWidth, kHeight});
    store = QuilloraFileManager::fileManager();
    store->newFile();
    stage.settle();
  }

  std::vector<Bytes> layers() {
    std::vector<Bytes> layers(size_t(bridge().numberOfLayers()));
    for (int i = 0; i < int(layers.size()); ++i)
      Engine_GetLayerCurrentRawData(
          i, hostAnswer("onLayerRawDataReady", [&](int layer, Bytes rgba) { layers[size_t(layer)] = rgba; }), 0, 0, 0);
    view->display();
    return layers;
  }
  // A stroke that has been laid down since may be rounded in another way.
  static bool isSame(const Bytes& a, const Bytes& b) {
    auto blank = [](const Bytes& pixels) {
      return !pixels || std::all_of(pixels->begin(), pixels->end(), [](std::uint8_t byte) { return byte == 0; });
    };
    if (!a || !b) return blank(a) && blank(b);
    if (a->size() != b->size()) return false;
    for (size_t i = 0; i < a->size(); ++i)
      if (std::abs((*a)[i] - (*b)[i]) > 1) return false;
    return true;
  }
};

}  // namespace

// SAVES=100 in the environment and --gtest_repeat=50 try 50 other ways, from number 100 on.
TEST_F(SavingTest, ThePackageHoldsTheCanvasWhateverWasDone) {
  static unsigned way = qEnvironmentVariable("SAVES", "11").toUInt();
  LayerHand hand(*this, way++);
  for (int round = 0; round < 25; ++round) {
    for (int step = hand.any(6); step >= 0; --step) hand.doSomething();
    store->saveWithSynchronization(false);  // with wet paint
    const auto painted = layers();
    const LayerList settings = bridge().layersInfo();
    const int chosen = bridge().currentLayerIndex();
    hand.doSomething();  // while it is being written
    stage.settle();

    auto read = readPackage(QuilloraDocument::currentDocument()->fileURL());
    ASSERT_TRUE(std::holds_alternative<OpenedPackage>(read)) << hand.journal();
    const OpenedPackage& saved = std::get<OpenedPackage>(read);
    ASSERT_EQ(saved.pictures.size(), painted.size()) << hand.journal();
    const QVariantList infos = saved.package.properties.value("Layers").toList();
    ASSERT_EQ(saved.package.properties.value("LayerIndex").toInt(), chosen) << hand.journal();
    for (int i = 0; i < int(painted.size()); ++i) {
      ASSERT_TRUE(isSame(saved.pictures[size_t(i)].pixels, painted[size_t(i)])) << "layer " << i << hand.journal();
      ASSERT_EQ(infos[i].toMap().value("Hidden").toBool(), settings[i].hidden) << hand.journal();
      ASSERT_EQ(infos[i].toMap().value("CompositingMode").toInt(), int(settings[i].blendMode)) << hand.journal();
      ASSERT_EQ(infos[i].toMap().value("Opacity").toDouble(), settings[i].opacity) << hand.journal();
    }
  }
}

// The others needn't be packed again.
TEST_F(SavingTest, AnUndoChangesOnlyItsLayer) {
  for (int more = 0; more < 2; ++more) bridge().addLayer();
  bridge().setCurrentLayerIndex(2);
  stage.drag({{20, 20}, {60, 30}});
  const auto& changed = QuilloraDocument::currentDocument()->modifiedLayers;
  for (const auto& step : {&QuilloraView::undo, &QuilloraView::redo}) {
    store->saveWithSynchronization(false);
    stage.settle();
    ASSERT_TRUE(changed.empty());
    (*view.*step)();
    view->display();
    EXPECT_EQ(changed, std::set{2});
  }
}

TEST_F(SavingTest, ALayersLookIsSavedWithoutItsPixels) {
  stage.drag({{20, 20}, {60, 30}});
  store->saveWithSynchronization(false);
  stage.settle();
  const auto document = QuilloraDocument::currentDocument();
  const auto preview = [&] { return document->previewImage(); };
  const std::function<void()> changes[] = {
      [&] { bridge().setLayerOpacity(30, 1, true); }, [&] { bridge().setLayerHidden(true, 1); }, [&] { view->undo(); },
      [&] { view->undo(); }, [&] { bridge().setLayerBlendMode(BlendMode::Difference, 1); }};
  for (const auto& change : changes) {
    const QImage before = preview();
    change();
    view->display();
    EXPECT_TRUE(document->modifiedLayers.empty());
    EXPECT_TRUE(document->hasChanges());
    store->saveWithSynchronization(false);
    stage.settle();
    EXPECT_FALSE(document->hasChanges());
    EXPECT_NE(preview(), before);
  }
}

// The application may be closed with the pen on the sheet.
TEST_F(SavingTest, AStrokeUnderWayIsSaved) {
  ASSERT_TRUE(isBlank());
  stage.drag({{20, 20}, {60, 30}});
  store->saveWithSynchronization(false);
  stage.settle();
  stage.down({20, 80});
  stage.move({100, 80});
  store->saveWithSynchronization(false);
  const auto painted = layers();
  stage.settle();
  auto read = readPackage(QuilloraDocument::currentDocument()->fileURL());
  const OpenedPackage& saved = std::get<OpenedPackage>(read);
  EXPECT_TRUE(isSame(saved.pictures[1].pixels, painted[1]));
  EXPECT_NE((*painted[1])[(size_t(80) * kWidth + 60) * 4 + 3], 0);
}
