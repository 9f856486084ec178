#include "sharing/sheet/export_share.h"

#include <QDir>

#include "document/cloud/cloud_drive.h"
#include "document/drawing/image_loader.h"
#include "document/formats/file_errors.h"
#include "document/formats/psd_writer.h"
#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/memory_watch.h"

namespace {

QString folderNameOf(const Share& share) {  // none for a single drawing: it becomes a file
  const bool isSingle = share.kind == Share::Kind::Selection && share.drawings.size() == 1;
  if (isSingle || share.kind == Share::Kind::Drawing) return {};
  const QString title = share.kind == Share::Kind::Folder ? Files::plainName(share.title) : QString();
  return title.isEmpty() ? "Quillora Export" : title;
}

// What is done with each drawing.
struct Job {
  std::function<std::optional<Error>(const LayeredDrawing&, const QString& file)> write;
  const char* ending = "";
  bool isFlat = false;  // all that it needs of the canvas is its picture
};

Error cloudError() {
  return cloudDrive().listing().isReachable ? notArrivedError() : fileError("The cloud folder can't be reached.");
}

// Short of memory, a Photoshop file waits until others have given theirs back. If that doesn't help, it isn't made.
class LowMemory : public Object {
 public:
  LowMemory() {
    app().memoryLow.connect(this, "psd", [this] {
      constexpr double kSeconds = 3;
      pause->setPaused(true);
      loop().after(kSeconds, this, "go on", [this] {
        pause->setCancelled(isMemoryLow());
        pause->setPaused(false);
      });
    });
    // Who ends the program may wait for the writer, and then no clock runs that would let it go on.
    app().willTerminate.connect(this, "psd", [this] {
      app().memoryLow.disconnect(this, "psd");
      pause->setPaused(false);
    });
  }
  const std::shared_ptr<WriterPause> pause = std::make_shared<WriterPause>();
};

class Exporting : public Object {
 public:
  using Done = std::function<void(std::optional<Exported>)>;
  Exporting(const Share& share, const Job& job, Done done, const Waiting& waiting, FinishExport finish)
      : drawings_(share.drawings),
        folder_(folderNameOf(share)),
        job_(job),
        done_(std::move(done)),
        waiting_(waiting),
        finish_(std::move(finish)) {}

  void start() {
    waiting_.offerCancel([self = Weak<Exporting>(this)] {
      if (self) self->watchdog_.giveUp();
    });
    if (std::ranges::none_of(drawings_, &Share::Drawing::isOnCanvas)) return makePlace();
    if (!job_.isFlat)
      return QuilloraImageLoader::imageLoaderWithLayers(
          [this, self = shared_from_this()](const LayeredDrawing& canvas) {
            canvas_ = canvas;
            makePlace();
          },
          [this] { return !watchdog_.hasGivenUp(); });
    // The flat picture is the engine's own, so it is the one on the screen to the bit.
    const QImage picture = QuilloraImageLoader::imageLoaderWithPreview();
    canvas_ = {.size = picture.size(), .layers = {{.pixels = picture}}};
    makePlace();
  }

 private:
  void makePlace() {
    work(
        [this, files = &app().files]() -> std::optional<Error> {
          scratch_ = files->roomyScratch();  // what a full disk can't save has no other way out
          place_ = QDir::cleanPath(scratch_ + '/' + folder_);
          return scratch_.isEmpty() || !QDir().mkpath(place_) ? std::optional(notWrittenError()) : std::nullopt;
        },
        [this](std::optional<Error> error) {
          error_ = error;
          if (error) return end();
          writeNext();
        });
  }

  std::optional<Error> unlessCancelled(const std::function<std::optional<Error>()>& job) {
    std::optional<Error> error;
    watchdog_.watch([&] { error = job(); });
    return watchdog_.hasGivenUp() ? cancelledError() : error;
  }

  // This object lives as long as somebody works for it.
  void work(std::function<std::optional<Error>()> job, std::function<void(std::optional<Error>)> then) {
    const auto error = std::make_shared<std::optional<Error>>();
    loop().work(
        Priority::Low, [this, error, job = std::move(job)] { *error = unlessCancelled(job); },
        [self = shared_from_this(), error, then = std::move(then)] { then(*error); });
  }

  void writeNext() {
    if (next_ == drawings_.size()) return end();
    const Share::Drawing& drawing = drawings_[next_++];
    if (drawing.isOnCanvas || !cloudDrive().contains(drawing.package)) return write(drawing, drawing.package);
    // The drive may hang. So it only copies, which can be given up.
    const QString copy = scratch_ + "/.copy.qlk";
    cloudDrive().change(
        [package = drawing.package, copy] {
          const PackageVersions versions = readVersions(package);
          return versions.whole() && copyAsPlainPackage(*versions.whole(), copy);
        },
        [this, self = shared_from_this(), &drawing, copy](bool copied) {
          if (copied) return write(drawing, copy);
          error_ = cloudError();
          end();
        });
  }

  void write(const Share::Drawing& drawing, const QString& package) {
    const QString file = place_ + '/' + drawing.name + job_.ending;
    work(
        [=, this, &drawing, files = &app().files] {
          const auto error = job_.write(drawing.isOnCanvas ? canvas_ : LayeredDrawing::ofPackage(package), file);
          if (package != drawing.package) files->remove(package);
          return error;
        },
        [this, file](std::optional<Error> error) {
          if (!error) exported_.files.append(file);
          if (error && error->code != kNothingToExport) error_ = error;
          error && !isOfOneDrawing(*error) ? end() : writeNext();
        });
  }

  void end() {
    exported_.path = folder_.isEmpty() ? exported_.files.value(0) : place_;
    exported_.isComplete = !error_;
    const auto finish = [this, files = &app().files] {
      const auto error = unlessCancelled([this]() -> std::optional<Error> {
        if (exported_.files.isEmpty()) return error_.value_or(nothingToExportError());
        return finish_ ? finish_(exported_) : std::nullopt;
      });
      if (error) files->remove(scratch_);
      return error;
    };
    const qsizetype written = exported_.files.size();
    workBehind(waiting_, finish, [this, self = shared_from_this(), written](bool finished) {
      if (!finished) return done_({});
      if (!error_) return done_(exported_);
      const QString share = tr("%1 of %2 drawings were exported.").arg(written).arg(drawings_.size());
      tellError(tr("Error"), tr(QString::fromStdString(error_->text)) + "\n\n" + share,
                [this, self] { done_(exported_); });
    });
  }

  const std::vector<Share::Drawing> drawings_;
  const QString folder_;
  const Job job_;
  const Done done_;
  const Waiting waiting_;
  const FinishExport finish_;
  Watchdog watchdog_;  // for the user, who may cancel
  LayeredDrawing canvas_;
  QString scratch_, place_;
  size_t next_ = 0;
  Exported exported_;
  std::optional<Error> error_;
};

void run(const Share& share, const Job& job, Exporting::Done done, const Waiting& waiting, FinishExport finish) {
  for (const Share::Drawing& drawing : share.drawings) {
    if (drawing.isOnCanvas || !cloudDrive().contains(drawing.package) || Share::isPossible(drawing.package)) continue;
    waiting.end();
    tellError(cloudError());
    return done({});
  }
  make<Exporting>(share, job, std::move(done), waiting, std::move(finish))->start();
}

}  // namespace

void Exported::discard() const {
  loop().work(Priority::Low, [files = &app().files, scratch = QFileInfo(path).path()] { files->remove(scratch); });
}

void Exported::lend() const { app().files.lend(QFileInfo(path).path()); }

void exportShare(const Share& share, ExportFormat format, std::function<void(std::optional<Exported>)> done,
                 const Waiting& waiting, FinishExport finish) {
  Job job{format.write, format.ending, format.write == exportFlatPng};
  if (format.write == kPsd.write)
    job.write = [memory = make<LowMemory>()](const LayeredDrawing& drawing, const QString& file) {
      return exportPsd(drawing, file, memory->pause);
    };
  run(share, job, std::move(done), waiting, std::move(finish));
}

void withFlatPicture(const Share& share, std::function<void(const QImage&)> use,
                     std::function<std::optional<Error>(const QImage&)> prepare) {
  const auto picture = std::make_shared<QImage>();
  const auto keep = [=](const LayeredDrawing& drawing, const QString&) -> std::optional<Error> {
    const auto flat = flatPicture(drawing);
    if (const auto* error = std::get_if<Error>(&flat)) return *error;
    *picture = std::get<QImage>(flat);
    return prepare ? prepare(*picture) : std::nullopt;
  };
  const auto done = [=](const std::optional<Exported>& exported) {
    if (exported) exported->discard();
    use(exported ? *picture : QImage());
  };
  run(share, {.write = keep, .isFlat = true}, done, Waiting(), {});
}
