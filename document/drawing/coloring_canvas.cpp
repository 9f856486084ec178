#include "document/drawing/coloring_canvas.h"

#include "document/drawing/color_palettes.h"
#include "document/drawing/current_paper.h"
#include "document/drawing/fresh_canvas.h"
#include "document/drawing/save_on_worker.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "engine/engine.h"
#include "services/app.h"

Ref<QuilloraDocument> newColoring(const ColoringPage& page, const ColoringPage::Layers& layers) {
  if (!layers.outline || (layers.damaged && !page.setColouringAside(app().files))) {
    tell({.text = "This drawing can't be read. It stays where it is.", .button = "Close"});
    return nullptr;
  }
  auto document = make<QuilloraDocument>(page.colouring, usualCanvasSize());
  document->coloringPage = page;
  document->state.colors.reset();  // a page stores no palette: it is coloured with the selected one
  return document;
}

void showColoring(QuilloraDocument& document, const ColoringPage::Layers& layers) {
  clearCanvas(document.documentSize(), document.coloringPage->mask);
  configureNumberOfLayers(ColoringPage::outlineLayer + 1);
  CurrentPaper::shared().choose({});
  CurrentPaper::shared().setPaper(false);
  Engine_SetLayerBaseRawData(ColoringPage::colouringLayer, layers.colouring, {});
  Engine_SetLayerBaseRawData(ColoringPage::outlineLayer, layers.outline, {});
  Engine_ResetUndoStack();
  runEngineFrame();
  document.modifiedLayers.clear();
  document.state.stackedEvents = 0;
  announceCurrentColors(&document);
  takeUpLayer(ColoringPage::colouringLayer);
  showCanvasNow();
  if (layers.damaged) tell({.text = "The colours of this page can't be read. It starts anew."});
}

void saveColoring(const Ref<QuilloraDocument>& document, const std::function<void(bool)>& done) {
  auto fail = [document, done] {
    document->modifiedLayers.insert(ColoringPage::colouringLayer);
    tell({.text = "The colours of this page couldn't be saved."});
    done(false);
  };
  dryCanvas();
  const QSize size = document->documentSize().toSize();
  auto pixels = std::make_shared<std::optional<Bytes>>();
  Engine_GetLayerCurrentRawData(ColoringPage::colouringLayer,
                                hostAnswer("onLayerRawDataReady", [pixels](int, Bytes rgba) { *pixels = rgba; }),
                                size.width(), size.height(), 0);
  Engine_RequestFlush();
  runEngineFrame();
  if (!*pixels) return fail();
  document->modifiedLayers.clear();

  const int task = app().beginBackgroundTask([] { qInfo("Background task expired..."); });
  auto written = std::make_shared<bool>(false);
  saveOnWorker([written, page = *document->coloringPage, files = &app().files, size,
                rgba = **pixels] { *written = page.write(*files, size, rgba); },
               [written, task, done, fail] {
                 app().endBackgroundTask(task);
                 if (*written)
                   done(true);
                 else
                   fail();
               });
}
