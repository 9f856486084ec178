// A drawing that stays open on one device while somebody works on it on another.

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/cloud/cloud_transfer.h"
#include "services/settings.h"
#include "tests/app/application_stage.h"

namespace {

struct NewerDrawing : ApplicationStage {
  QTemporaryDir drive;
  const QList<QPointF> line{{200, 300}, {700, 400}};

  void saveElsewhere(const QColor& color) {
    const QString path = QuilloraDocument::currentDocument()->fileURL();
    auto read = readPackage(path);
    DrawingPackage& drawing = std::get<OpenedPackage>(read).package;
    QImage picture(drawing.size(), QImage::Format_RGBA8888_Premultiplied);
    picture.fill(color);
    drawing.properties["Orientation"] = int(Orientation::Clockwise);
    drawing.layers[1] = encodePng(picture.size(), makeBytes(picture.constBits(), size_t(picture.sizeInBytes())));
    ASSERT_TRUE(saveInCloud(path, drawing, std::get<OpenedPackage>(read).lineage));
  }
  bool shows(const QColor& color) {
    const QImage image = canvas();
    return image.pixelColor(image.rect().center()) == color;
  }
};

TEST_F(NewerDrawing, AppearsOnACanvasThatNobodyUses) {
  start();
  ASSERT_FALSE(settings().set(kCloudFolderSetting, drive.path()));
  paint(line);
  CloudFolders::current()->MoveAllFile(true, [](auto...) {});
  wait(1);
  const auto tools = [&] {
    return std::tuple(screen().currentPreset().bare, screen().color(), bridge().currentLayerIndex());
  };
  const auto before = tools();

  saveElsewhere(Qt::red);
  wait(12);
  EXPECT_TRUE(shows(Qt::red));
  EXPECT_EQ(screen().quilloraView()->orientation(), Orientation::Clockwise) << "it was turned there, too";
  EXPECT_EQ(tools(), before);
  EXPECT_FALSE(Engine_CanUndo()) << "it would bring back what is gone";

  const struct {
    const char* name;
    std::function<void()> begin, end;
  } uses[] = {{"a panel is open", [&] { tap("layers"); }, [&] { tap("layers"); }},
              {"a stroke is under way",
               [&] {
                 stage->down({300, 300}), stage->move({500, 300});
               },
               [] {}}};
  for (const QColor color : {Qt::green, Qt::blue}) {
    const auto& [name, begin, end] = uses[color == Qt::blue];
    SCOPED_TRACE(name);
    begin();
    saveElsewhere(color);
    wait(12);
    EXPECT_FALSE(shows(color));
    end();
    if (color == Qt::blue) break;
    stage->app().setInBackground(true);
    stage->app().setInBackground(false);
    wait(1);
    EXPECT_TRUE(shows(color)) << "as soon as the window is back";
  }
  stage->up();
  wait(12);
  EXPECT_FALSE(shows(Qt::blue)) << "there is a stroke of its own now";
  ASSERT_TRUE(quit());
  EXPECT_EQ(drawings(), 2);
}

}  // namespace
