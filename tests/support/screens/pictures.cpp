// Pictures, letters and patterns on the drawing screen.

#include "screens/drawing/placing/camera.h"
#include "services/replaceable.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"

namespace {

DrawingPimmViewController& drawingInOrange(Stage& stage) {
  DrawingPimmViewController& screen = startApplication(stage).viewController();
  screen.updateColorWithIndex(-1, {0.95f, 0.47f, 0.17f, 1}, {}, nullptr);
  stage.wait(0.2);
  return screen;
}

ScalablePicture samplePicture() { return readPicture(app().bundle.path("quillora.folders.drawing.6.jpg")).picture; }

void showBox(Stage& stage, const Ref<SideBox>& box) {
  DrawingPimmViewController& screen = drawingInOrange(stage);
  View& host = *screen.userInterfaceView();
  SideBox::pushBox(box, host, {0, 420}, int(host.subviews().size()), Delegate<DrawingPimmSettingsUpdater>(&screen),
                   false);
  stage.wait(0.5);
}

const Screens kScreens([] {
  addScreen("more", [](Stage& stage) {
    startApplication(stage);
    stage.tap("more");
  });
  addScreen("decals", [](Stage& stage) {
    drawingInOrange(stage);
    stage.tap(app().device.isPhone() ? "tools" : "tool.decal");
    stage.tap("tool.decal");
    stage.wait(0.5);
  });
  addScreen("wall-paper", [](Stage& stage) { showBox(stage, make<QuilloraWallPaperBoxViewController>()); });
  addScreen("rollers", [](Stage& stage) {
    DrawingPimmBoxSystemViewController::pushBox(make<DrawingPimmWallPaperViewController>(),
                                                *startApplication(stage).viewController().userInterfaceView(), 0, {},
                                                false);
  });
  addScreen("import",
            [](Stage& stage) { drawingInOrange(stage).importer().openImageImportWithImage(samplePicture()); });
  addScreen("trace", [](Stage& stage) {
    drawingInOrange(stage).importer().openImageImportWithImage(samplePicture());
    stage.wait(0.3);
    stage.tap("picture.trace");
  });
  addScreen("camera", [](Stage& stage) {
    struct PlayedCamera : Camera {
      void start(std::function<void(const QImage&)> sees, std::function<void()>) override {
        sees(QImage(app().bundle.path("quillora.folders.drawing.6.jpg")));
      }
    };
    replaceService<Camera, PlayedCamera>();
    drawingInOrange(stage).importer().choosePicture(PictureSource::Camera, {});
    stage.wait(1);
  });
  addScreen("text",
            [](Stage& stage) { drawingInOrange(stage).importer().openTextFieldImportWithFont("Tollenbell", 64); });
  addScreen("canvas-size", [](Stage& stage) {
    DrawingPimmViewController& screen = startApplication(stage).viewController();
    screen.paperPickerViewController().setAllowPaperSizeEditing(true);
    screen.openPaperPicker(true);
    stage.wait(1);
    for (int swipe = 0; swipe < 5 && !stage.find("size.custom"); ++swipe) {  // a phone has it at the end of its list
      stage.drag({{160, 500}, {160, 120}});
      stage.wait(1);
    }
    stage.tap("size.custom");
  });
});

}  // namespace
