#include "document/drawing/open_drawing.h"

#include <QDir>
#include <QFileInfo>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/cloud/origins.h"
#include "document/drawing/arrival.h"
#include "document/drawing/coloring_canvas.h"
#include "document/drawing/current_paper.h"
#include "document/drawing/fresh_canvas.h"
#include "document/drawing/rescued_copy.h"
#include "document/drawing/save_on_worker.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/package/package_entries.h"
#include "engine/engine.h"
#include "services/app.h"

namespace {

void tellError(const Error& error) { tell({.text = QString::fromStdString(error.text)}); }

void tellOfRescue(bool layersAreLost) {
  tell({.text = layersAreLost ? "Some layers of this drawing can't be read. The others were opened as a copy; "
                                "the damaged drawing stays as it is."
                              : "The list of this drawing's layers is damaged. All layers that were found were opened "
                                "as a copy; the damaged drawing stays as it is."});
}

void tellOfNoCloud() { tell({.text = "The cloud folder can't be reached."}); }

// Its last stroke may still be under way.
bool hasChanges(const QuilloraDocument& document) {
  if (Engine_RequestFlush()) runEngineFrame();
  return document.hasChanges();
}

// What has left the cloud was deleted or moved on another device, and comes back only with new strokes.
bool isKept(const QString& package) {
  return cloudDrive().contains(package) || (QFileInfo::exists(package) && !isLeftover(package));
}

constexpr double kShownAtOnce = 1 << 21;  // pixels of an empty drawing

// Where a drawing goes that another program changed meanwhile: neither version replaces the other.
QString conflictName(const QString& package) {
  const QFileInfo info(package);
  const auto path = [&](const QString& number) {
    const QString ending = '-' + deviceName() + number + '.' + info.suffix();
    return info.path() + '/' + Files::nameWithEnding(info.completeBaseName(), ending);
  };
  QString free = path({});
  for (int n = 1; QFileInfo::exists(free); ++n) free = path(' ' + QString::number(n));
  return free;
}

// Where another program moved a package to, with its folder or alone; where it was when it is gone.
QString findPackage(const QuilloraDocument& document) {
  const QString path = document.fileURL();
  if (QFileInfo::exists(path)) return path;
  for (const QString& found : packagesBelow(app().files.documents))
    if (document.isPackageAt(found)) return found;
  return path;
}

// Otherwise its layers would come out empty, and be saved so.
bool fitsCanvas(QSize drawing) { return std::max(drawing.width(), drawing.height()) <= longestCanvasSide(); }

constexpr double kSoon = 10;  // seconds

// How far a drawing has come when its package is read, and when its layers are in the engine.
constexpr double kRead = 0.7, kLoaded = 0.95;

// `then` gets nothing when the drive isn't there, or hangs.
template <class Result>
void workWith(const QString& package, const std::function<std::shared_ptr<Result>()>& job,
              const std::function<void(std::shared_ptr<Result>)>& then) {
  if (cloudDrive().contains(package)) return cloudDrive().open(package, job, then);
  const auto result = std::make_shared<std::shared_ptr<Result>>();
  loop().work(
      Priority::High, [=] { *result = job(); }, [=] { then(*result); });
}

// It may be moved before it has its turn, as with a folder that goes to the cloud.
struct Wanted : Object {
  explicit Wanted(const QString& package) : package(package) {
    app().files.moved.connect(this, "follow", [this](const QString& from, const QString& to) {
      if (this->package == from || this->package.startsWith(from + '/'))
        this->package = to + this->package.sliced(from.size());
    });
  }
  QString package;
};

using Read = OpenDrawing::Read;
void readOnAnyDrive(const QString& package, TooLarge tooLarge, const std::shared_ptr<const OpenedPackage>& known,
                    const Ref<Arrival>& arrival, const std::function<void(std::shared_ptr<Read>)>& then) {
  workWith<Read>(
      package,
      [=, inCloud = cloudDrive().contains(package)] {
        if (!inCloud) splitHeads(package, Rest::IsAllThereIs);  // somebody may have copied it out of the cloud by hand
        if (arrival) arrival->looksLike(package);
        const auto progress = [&](double part) {
          if (arrival) arrival->report(part * kRead);
        };
        return std::make_shared<Read>(readPackage(package, KeepPictures::Yes, tooLarge, progress, known.get()));
      },
      then);
}

// Whether the drawing is on the canvas already, which then shows all of it.
bool showIfOpen(const QString& package) {
  const auto current = QuilloraDocument::currentDocument();
  if (!current || !current->isIn(package) || current->wasChangedElsewhere()) return false;
  drawingHost().canvas->updateWithDocumentSize({current->documentWidth(), current->documentHeight()});
  redrawCanvas();
  return true;
}

}  // namespace

OpenDrawing::OpenDrawing(Ref<OperationQueue> operations, Folders folders)
    : operations_(std::move(operations)), folders_(std::move(folders)) {}

QString OpenDrawing::freePackage(const QString& folder) const {
  return folder + '/' + drawingName(nextDrawingNumber(folders_.all() << folder));
}

void OpenDrawing::save(Done done) {
  if (done) waitingForSave_.push_back(std::move(done));
  if (std::exchange(saveAsked_, true)) return;  // one more is enough: it takes what is there by then
  operations_->take([this](std::function<void()> ended) { saveIfAsked(ended); });
}

void OpenDrawing::saveIfAsked(std::function<void()> then) {
  if (!std::exchange(saveAsked_, false)) return then();
  saveNow([then, waiting = std::exchange(waitingForSave_, {})](bool saved) {
    then();
    for (const Done& done : waiting) done(saved);
  });
}

void OpenDrawing::saveChanges(Done done) {
  auto document = QuilloraDocument::currentDocument();
  if (!document || !hasChanges(*document)) return done(true);
  saveNow([this, done](bool saved) { saved ? saveChanges(done) : done(false); });
}

void OpenDrawing::saveNow(Done done) {
  auto document = QuilloraDocument::currentDocument();
  if (!document) return done(true);
  if (document->coloringPage) return hasChanges(*document) ? saveColoring(document, done) : done(true);
  if (document->isStored() && !hasChanges(*document) && isKept(document->fileURL())) return done(true);

  if (document->metaDataDict().isEmpty()) document->state.documentOrientation = canvasOrientation();
  dryCanvas();  // or its layer would be read twice
  if (Engine_RequestFlush()) runEngineFrame();
  thumbReady_ = false;
  const int task = app().beginBackgroundTask([] { qInfo("Background task expired..."); });
  readAhead(document, [=, this, self = shared_from_this()] {
    takeAndWrite(document, [=, this, self = self](bool saved) {
      thumbReady_ = true;
      app().endBackgroundTask(task);
      if (saved) this->saved();
      done(saved);
    });
  });
}

// The user goes on meanwhile, and all of it is saved. A stroke isn't cut off for that.
void OpenDrawing::readAhead(const Ref<QuilloraDocument>& document, const std::function<void()>& then) {
  constexpr double kUntilAStrokeEnds = 0.05;  // seconds until it is asked again
  const bool paints = Engine_IsBusy() && !app().inBackground();
  if (!paints && !document->readNextPart()) return then();
  loop().after(paints ? kUntilAStrokeEnds : 0, this, nullptr,
               [=, this, self = shared_from_this()] { readAhead(document, then); });
}

void OpenDrawing::takeAndWrite(const Ref<QuilloraDocument>& document, Done done) {
  auto taken = document->prepareContents();
  if (auto* error = std::get_if<Error>(&taken)) {
    tellError(*error);
    return done(false);
  }
  auto package = std::make_shared<DrawingPackage>();
  loop().work(
      Priority::Save,
      [package, contents = std::make_shared<PackageContents>(std::move(std::get<PackageContents>(taken)))] {
        *package = encodePackage(std::move(*contents));
      },
      [this, self = shared_from_this(), document, package, done] { write(document, *package, done); });
}

QString OpenDrawing::placeOf(QuilloraDocument& document) const {
  QString path = document.fileURL();
  if (!document.isStored()) return QFileInfo::exists(path) ? freePackage(QFileInfo(path).path()) : path;
  document.setFileURL(path = findPackage(document));
  return document.wasChangedElsewhere() || document.isProtected() ? conflictName(path) : path;
}

void OpenDrawing::write(const Ref<QuilloraDocument>& document, const DrawingPackage& package, Done done) {
  if (cloudDrive().contains(document->fileURL())) return writeInCloud(document, package, done);
  QString path = placeOf(*document);
  bool known = document->isStored() && path == document->fileURL();
  QDir().mkpath(QFileInfo(path).path());  // the folder may have been removed by another program
  auto error = std::make_shared<std::optional<Error>>();
  saveOnWorker(
      [=, stamp = known && !isLeftover(path) ? document->stamp() : QByteArray(),
       isNewPicture = !document->toolsBeingSaved(), left = document->versionLeftBehind(package)] {
        const QByteArray before = keyOfPackage(path);
        *error = writePackage(path, package, known ? Place::MayBeTaken : Place::MustBeFree, stamp);
        if (!*error) keepOrigin(before, path, isNewPicture);
        if (!*error && !left.isEmpty()) rememberLeftBehind(left, path);
      },
      [=, this, self = shared_from_this()] {
        if (*error && placeOf(*document) != path) return write(document, package, done);     // taken or moved meanwhile
        if (*error && Engine_MoveUndoDataToMemory()) return write(document, package, done);  // there is room now
        if (*error) {
          document->wasNotSaved();
          tellError(**error);
          return done(false);
        }
        if (document->isStored() && path != document->fileURL())
          tell({.text = document->isProtected()
                            ? "This drawing is write-protected. Yours was saved as a copy beside it."
                            : "This drawing was changed by another program. Yours was saved as a copy beside it."});
        document->setFileURL(path);
        document->wasSaved(package);
        done(true);
      });
}

void OpenDrawing::expectToOpen(OpenedPackage madeNow) {
  const auto expect = [this](std::shared_ptr<const OpenedPackage> next) {
    loop().work(Priority::Low, [before = std::exchange(expected_, next)] {});  // a worker gives its memory back
  };
  expect(std::make_shared<const OpenedPackage>(std::move(madeNow)));
  loop().after(kSoon, this, "expected", [expect] { expect({}); });
}

void OpenDrawing::open(const QString& package, Done done) {
  const TooLarge tooLarge = std::exchange(tooLarge_, TooLarge::Refuse);
  operations_->take([this, wanted = make<Wanted>(package), tooLarge, done](std::function<void()> ended) {
    const QString package = wanted->package;
    Done finish = [ended, done](bool opened) {
      ended();
      if (done) done(opened);
    };
    if (showIfOpen(package)) return finish(true);
    const auto arrival = make<Arrival>();
    finish = [arrival, finish](bool opened) {
      arrival->end();
      finish(opened);
    };
    arrival->report(0);
    saveChanges([this, package, tooLarge, arrival, finish](bool saved) {
      if (!saved) return finish(false);
      readOnAnyDrive(package, tooLarge, std::exchange(expected_, {}), arrival,
                     [=, this, self = shared_from_this()](std::shared_ptr<Read> read) {
                       if (!read) return tellOfNoCloud(), finish(false);
                       const auto* const opened = std::get_if<OpenedPackage>(read.get());
                       if (opened && opened->isDamaged())
                         return openRescuedCopy(package, read, tooLarge, arrival, finish);
                       load(package, read, arrival, finish);
                     });
    });
  });
}

// The one that was saved when somebody opened it before, or a new one.
void OpenDrawing::openRescuedCopy(const QString& damagedPackage, const std::shared_ptr<Read>& read, TooLarge tooLarge,
                                  const Ref<Arrival>& arrival, Done done) {
  workWith<RescuedCopy>(
      damagedPackage,
      [=] {
        return std::make_shared<RescuedCopy>(readRescuedCopy(damagedPackage, std::get<OpenedPackage>(*read), tooLarge));
      },
      [=, this, self = shared_from_this()](std::shared_ptr<RescuedCopy> copy) {
        if (!copy) return tellOfNoCloud(), done(false);
        auto& damaged = std::get<OpenedPackage>(*read);
        const Done finish = [done, layersAreLost = !damaged.damagedLayers.empty()](bool opened) {
          if (opened) tellOfRescue(layersAreLost);
          done(opened);
        };
        if (copy->package.isEmpty()) {
          becomeCopy(damaged.package, copy->mark);
          return load(damagedPackage, read, arrival, finish);
        }
        if (showIfOpen(copy->package)) return finish(true);
        load(copy->package, std::make_shared<Read>(std::move(copy->opened)), arrival, finish);
      });
}

void OpenDrawing::load(const QString& package, const std::shared_ptr<Read>& read, const Ref<Arrival>& arrival,
                       Done done) {
  auto* const opened = std::get_if<OpenedPackage>(read.get());
  const QSize size = opened ? opened->package.size() : QSize();
  const bool fits = opened && fitsCanvas(size);
  const auto loader = make<LayerLoader>(fits ? std::move(opened->pictures) : std::vector<Picture>(), size);
  loader->load([arrival](double part) { arrival->report(kRead + part * (kLoaded - kRead)); },
               [=, this, self = shared_from_this()](const LayerLoader::Layers& layers) {
                 saveChanges([=, this](bool saved) {  // one may have painted meanwhile
                   saved ? show(package, std::move(*read), layers, done) : done(false);
                 });
               });
}

void OpenDrawing::replaceOnCanvas(const Ref<QuilloraDocument>& document) {
  const auto before = QuilloraDocument::currentDocument();
  const bool wasBlank = before && before->isStored() && before->isBlank();
  QuilloraDocument::setCurrentDocument(document);
  if (wasBlank) leftBlank(*before);
}

void OpenDrawing::show(const QString& path, Read read, const LayerLoader::Layers& layers, Done done) {
  if (const auto* opened = std::get_if<OpenedPackage>(&read); opened && !fitsCanvas(opened->package.size())) {
    replaceOnCanvas({});
    tell({.text = "This drawing is larger than this computer's graphics can show. It stays where it is.",
          .button = "Close"});
    return done(false);
  }
  if (auto* fault = std::get_if<PackageFault>(&read)) {
    replaceOnCanvas({});
    if (*fault == PackageFault::TooNew)
      tell({.title = "Update Quillora to open this file", .button = "Close"});
    else if (*fault == PackageFault::NotArrived)
      tell({.text = "This drawing is still on its way from another device.", .button = "Close"});
    else if (*fault == PackageFault::TooLarge)
      tell({.text = "This drawing needs more memory than this computer has. The gallery can open it all the same.",
            .button = "Close"});
    else
      tell({.text = "This drawing can't be read. It stays where it is.", .button = "Close"});
    return done(false);
  }
  OpenedPackage& opened = std::get<OpenedPackage>(read);
  const bool damaged = opened.isDamaged();
  auto document = make<QuilloraDocument>(damaged ? freePackage(QFileInfo(path).path()) : path);
  if (!damaged) document->lineage = opened.lineage;  // a copy that descended from it would replace it
  document->loadFromContents(opened.package);
  if (!damaged) document->wasSaved(std::move(opened.package));
  replaceOnCanvas(document);
  clearCanvas(document->documentSize());
  document->loadDocumentImages(layers);
  takeUpLayer(document->state.currentLayerIndex);
  showInParts(done);
}

// The drawing is whole by now: it could be painted on and saved.
void OpenDrawing::showInParts(Done done) {
  loop().after(0, this, "show", [this, self = shared_from_this(), done] {
    if (Engine_CompositeNextPart()) return showInParts(done);
    redrawCanvas();
    done(true);
  });
}

void OpenDrawing::showNewerVersion(std::function<bool()> isFree) {
  const auto document = QuilloraDocument::currentDocument();
  const CloudDrawing* const there = document ? cloudDrive().drawing(document->fileURL()) : nullptr;
  if (!there || !there->head.isWhole || there->head.directory == notShown_) return;
  const auto isBehind = [isFree, document] {
    return document == QuilloraDocument::currentDocument() && document->wasFollowed() && isFree() &&
           !hasChanges(*document);
  };
  if (!operations_->isIdle() || !isBehind()) return;
  operations_->take([=, this, self = shared_from_this(), newer = there->head.directory](std::function<void()> ended) {
    readOnAnyDrive(document->fileURL(), TooLarge::Refuse, {}, {}, [=, this](std::shared_ptr<Read> read) {
      auto* const opened = read ? std::get_if<OpenedPackage>(read.get()) : nullptr;
      if (!opened || opened->isDamaged() || !fitsCanvas(opened->package.size())) {
        if (read) notShown_ = newer;  // whoever opens it is told why
        return ended();
      }
      make<LayerLoader>(std::move(opened->pictures), opened->package.size())
          ->load([](double) {},
                 [=, this, self = self](const LayerLoader::Layers& layers) {
                   if (isBehind()) replacePicture(std::move(std::get<OpenedPackage>(*read)), layers);
                   ended();
                 });
    });
  });
}

// The canvas stays where it is, and the user goes on with the same colours, on the same layer.
void OpenDrawing::replacePicture(OpenedPackage opened, const LayerLoader::Layers& layers) {
  const auto before = QuilloraDocument::currentDocument();
  const auto document = make<QuilloraDocument>(before->fileURL());
  document->lineage = opened.lineage;
  document->loadFromContents(opened.package);
  document->wasSaved(std::move(opened.package));
  QuilloraDocument::setCurrentDocument(document);
  if (document->documentSize() != before->documentSize()) clearCanvas(document->documentSize());
  for (int i = 0; i < Engine_GetLayerCount(); ++i) Engine_EraseLayer(i, 0);
  Engine_SetCurrentLayerIndex(0);
  document->loadDocumentImages(layers, &before->state);
  showCanvasNow();
  make<Arrival>()->end();
}

void OpenDrawing::startNew(QSizeF size, Done done) {
  operations_->take([this, folder = folders_.open(), size, done](std::function<void()> ended) {
    const Done finish = [ended, done](bool started) {
      ended();
      if (done) done(started);
    };
    saveChanges([this, folder, size, finish](bool saved) {
      if (!saved) return finish(false);
      startNewNow(existsOnAnyDrive(folder) ? folder : folders_.open(), size, finish);
    });
  });
}

void OpenDrawing::startNewInsteadOf(const Ref<QuilloraDocument>& gone, QSizeF size) {
  loop().after(0, this, "start new", [this, gone, size] {
    operations_->take([this, gone, size](std::function<void()> ended) {
      auto current = QuilloraDocument::currentDocument();
      if (current && current != gone) return ended();
      saveChanges([this, size, ended](bool saved) {
        if (!saved) return ended();
        startNewNow(folders_.open(), size, [ended](bool) { ended(); });  // its folder may have gone with it
      });
    });
  });
}

void OpenDrawing::startNewNow(const QString& folder, QSizeF size, Done done) {
  auto document = make<QuilloraDocument>(freePackage(folder), size);
  replaceOnCanvas(document);
  clearCanvas(size);
  configureNumberOfLayers(2);
  Engine_EraseLayer(0, 0);
  Engine_EraseLayer(1, 0);
  CurrentPaper::shared().choose(CurrentPaper::defaultChoice());
  CurrentPaper::shared().setPaper(false);
  Engine_ResetUndoStack();
  runEngineFrame();
  document->modifiedLayers.clear();
  document->state.stackedEvents = 0;
  announceCurrentColors(this);
  takeUpLayer(1);
  document->startBlank();
  const QSizeF sheet = document->documentSize();
  if (sheet.width() * sheet.height() > kShownAtOnce) return showInParts(done);
  showCanvasNow();
  done(true);
}

void OpenDrawing::open(const ColoringPage& page, Done done) {
  operations_->take([this, page, done](std::function<void()> ended) {
    auto finish = [ended, done](bool opened) {
      ended();
      if (done) done(opened);
    };
    if (auto current = QuilloraDocument::currentDocument(); current && current->fileURL() == page.colouring)
      return finish(true);
    auto layers = std::make_shared<ColoringPage::Layers>();
    loop().work(
        Priority::High,
        [layers, page, size = usualCanvasSize().toSize(), scale = app().device.scale] {
          *layers = page.read(size, scale);
        },
        [this, self = shared_from_this(), layers, page, finish] {
          saveChanges([this, self, layers, page, finish](bool saved) {
            const auto document = saved ? newColoring(page, *layers) : nullptr;
            if (!document) return finish(false);
            replaceOnCanvas(document);
            showColoring(*document, *layers);
            finish(true);
          });
        });
  });
}
