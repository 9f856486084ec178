#include "document/package/package.h"

#include <sys/stat.h>

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QVersionNumber>
#include <atomic>
#include <thread>

#include "document/engine_images.h"
#include "document/package/building_site.h"
#include "document/package/memory.h"
#include "document/package/package_entries.h"
#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/free_space.h"
#include "services/plist.h"
#include "services/regular_file.h"

namespace {

constexpr qint64 kLongestPropertyList = 16 << 20;
constexpr int kMostLayers = 1000;
constexpr QSize kUsualCanvas(2048, 2048);  // at most what a drawing without any picture gets
constexpr int kThumbnailWidth = 512;
const QVersionNumber newestVersion(2, 0);

QByteArray readEntry(const QString& path, qint64 longest = kLongestFile) {
  return Watchdog::mayGoOn() ? readRegularFile(path, longest, Links::Refuse) : QByteArray();
}

// Gives each layer file that the list doesn't name its own place in it, or the top. Answers whether there was one.
bool adoptStrayLayers(const QString& path, QVariantList& layers) {
  QSet<QString> named;
  for (const QVariant& layer : layers) named.insert(layer.toMap().value("File").toString());
  std::map<int, QString> strays;
  for (const QString& name : QDir(path).entryList(QDir::Files))
    if (const auto number = layerOfEntry(name); number && !named.contains(name)) strays[*number] = name;
  for (const auto& [number, name] : strays) {
    const QVariantMap listed = layers.value(number).toMap();
    const QString file = listed.value("File").toString();
    const bool isFree = number < layers.size() && (file.isEmpty() || !QFileInfo::exists(path + '/' + file));
    QVariantMap layer = isFree ? listed : QVariantMap();
    layer["File"] = name;
    if (!layer.contains("Opacity")) layer["Opacity"] = 100.0;
    if (isFree)
      layers[number] = layer;
    else
      layers.append(layer);
  }
  return !strays.empty();
}

QByteArray encodeThumbnail(const Picture& preview, QSize size) {
  int width = std::min(size.width(), kThumbnailWidth);
  QSize small(width, std::max(1, size.height() * width / size.width()));
  QImage image =
      imageWithPixels(preview.pixels, preview.size).scaled(small, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  return encodePng(small, bytesOf(image));
}

QByteArray encodePreview(const Picture& preview, QSize size) {
  QSize half(std::max(1, size.width() / 2), std::max(1, size.height() / 2));
  QImage image = imageWithPixels(preview.pixels, preview.size);
  if (image.size() != half) image = image.scaled(half, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  QByteArray file;
  QBuffer buffer(&file);
  image.convertToFormat(QImage::Format_RGB32).save(&buffer, "jpg", kPreviewQuality);
  return file;
}

std::optional<Picture> decodeLayer(size_t layer, const QByteArray& file, const OpenedPackage* known) {
  if (known && layer < known->pictures.size() && known->pictures[layer].pixels && known->package.layers[layer] == file)
    return known->pictures[layer];
  return decodePng(file);
}

// Runs the jobs on this thread and others, until this one is given up.
void runTogether(const std::vector<std::function<void()>>& jobs, unsigned threads) {
  std::atomic<size_t> next = 0;
  auto run = [&] {
    for (size_t job; (job = next++) < jobs.size();) {
      jobs[job]();
      if (!Watchdog::mayGoOn()) next = jobs.size();
    }
  };
  std::vector<std::jthread> others;
  while (others.size() + 1 < std::min(size_t(threads), jobs.size())) others.emplace_back(run);
  run();
}

Error writeError(const QString& path, qint64 bytes) {
  QFileInfo folder(QFileInfo(path).path());
  if (!folder.isDir() || !folder.isWritable())
    return {"Quillora", EACCES, "This folder can't be written to, so the drawing wasn't saved."};
  if (freeSpaceIn(folder.filePath()) < bytes + bytes / 4)
    return {"Quillora", ENOSPC, "There is no space left, so the drawing wasn't saved. Free some and save again."};
  return {"Quillora", EIO, "The drawing couldn't be saved."};
}

}  // namespace

QSize DrawingPackage::size() const {
  for (const QByteArray& layer : layers)
    if (QSize size = pngSize(layer); !size.isEmpty()) return size;
  return {};
}

QVariantMap readPackageProperties(const QString& path) {
  return readPlist(readEntry(packageContents(path) + "/Properties.plist", kLongestPropertyList)).toMap();
}

QByteArray readPackageEntry(const QString& path) { return readEntry(path); }

static std::variant<OpenedPackage, PackageFault> readPlainPackage(const QString& path, KeepPictures keep,
                                                                  TooLarge tooLarge,
                                                                  const std::function<void(double)>& progress,
                                                                  const OpenedPackage* known) {
  QFileInfo directory(path);
  if (!directory.isDir() || directory.isSymLink()) return PackageFault::Unreadable;
  OpenedPackage opened;
  DrawingPackage& package = opened.package;
  package.properties = readPackageProperties(path);
  if (package.properties.isEmpty()) return PackageFault::Unreadable;
  if (QVersionNumber::fromString(package.properties.value("Version").toString()) > newestVersion)
    return PackageFault::TooNew;

  const QVariant listed = package.properties.value("Layers");
  QVariantList layers = listed.typeId() == QMetaType::QVariantList ? listed.toList() : QVariantList();
  opened.listWasDamaged = adoptStrayLayers(path, layers);
  if (opened.listWasDamaged) package.properties["Layers"] = layers;
  if (layers.size() > kMostLayers) return PackageFault::Unreadable;
  package.layers.resize(size_t(layers.size()));
  opened.pictures.resize(size_t(layers.size()));
  std::vector<std::function<void()>> jobs;
  std::atomic<int> read = 0;
  QSize largest;
  for (int i = 0; i < layers.size(); ++i) {
    QVariant file = layers[i].toMap().value("File");
    if (!file.isValid()) continue;
    QString name = Files::plainName(file.toString());
    if (QSize size = pngSizeOfFile(path + '/' + name); isPictureSizeAllowed(size.width(), size.height()))
      largest = largest.expandedTo(size);
    jobs.push_back([&, i, name] {
      QByteArray bytes = name.isEmpty() ? QByteArray() : readEntry(path + '/' + name);
      if (auto picture = decodeLayer(size_t(i), bytes, known)) {
        package.layers[size_t(i)] = bytes;
        if (keep == KeepPictures::Yes) opened.pictures[size_t(i)] = std::move(*picture);
      }
      if (progress) progress(double(++read) / double(jobs.size()));
    });
  }
  // A damaged list isn't believed in an absurd number of layers, however small they are.
  if (largest.isEmpty() || opened.listWasDamaged) largest = largest.expandedTo(kUsualCanvas);
  if (tooLarge == TooLarge::Refuse && !fitsMemory(largest, layers.size())) return PackageFault::TooLarge;
  if (!fitsMemoryTwice(largest, layers.size())) keep = KeepPictures::No;
  const unsigned half = std::thread::hardware_concurrency() / 2;
  runTogether(jobs, keep == KeepPictures::Yes ? std::max(2u, half) : 2);  // somebody waits for the pictures
  for (int i = 0; i < layers.size(); ++i)
    if (layers[i].toMap().contains("File") && package.layers[size_t(i)].isEmpty()) opened.damagedLayers.push_back(i);

  package.thumbnail = readEntry(path + "/QuickLook/Thumbnail.png");
  package.preview = readEntry(path + "/QuickLook/Preview.jpg");
  package.parent = readEntry(path + "/Parent.jpg");
  return opened;
}

// Into the cloud. Otherwise another device's save may have taken files away while they were read, or the drive only
// shows files that it can't fetch now.
static bool cameDamaged(const QString& package, const Version& version, const OpenedPackage& opened) {
  const QVariantList layers = opened.package.properties.value("Layers").toList();
  const bool areFetched = std::ranges::all_of(opened.damagedLayers, [&](int layer) {
    const QString name = Files::plainName(layers.value(layer).toMap().value("File").toString());
    const QString file = version.directory + '/' + name;
    return name.isEmpty() || QFileInfo(file).size() == 0 || !readEntry(file).isEmpty();
  });
  const PackageVersions now = readVersions(package);
  return areFetched && now.whole() && now.whole()->lineage.id() == version.lineage.id();
}

std::variant<OpenedPackage, PackageFault> readPackage(const QString& path, KeepPictures keep, TooLarge tooLarge,
                                                      const std::function<void(double)>& progress,
                                                      const OpenedPackage* known) {
  const PackageVersions versions = readVersions(path);
  if (versions.isEmpty()) return readPlainPackage(path, keep, tooLarge, progress, known);
  if (!versions.whole()) return PackageFault::NotArrived;
  auto read = readPlainPackage(versions.whole()->directory, keep, tooLarge, progress, known);
  auto* const opened = std::get_if<OpenedPackage>(&read);
  if (opened && !opened->damagedLayers.empty() && !cameDamaged(path, *versions.whole(), *opened))
    return PackageFault::NotArrived;
  if (opened) opened->lineage = versions.whole()->lineage;
  if (opened) opened->package.properties.insert(chosenTools(versions.whole()->directory));
  return read;
}

DrawingPackage encodePackage(PackageContents contents) {
  DrawingPackage package;
  package.parent = contents.parent;
  package.thumbnail = contents.thumbnailFile;
  package.preview = contents.previewFile;
  package.layers.resize(contents.layers.size());
  std::vector<std::function<void()>> jobs;
  for (size_t i = 0; i < contents.layers.size(); ++i) {
    if (auto* file = std::get_if<QByteArray>(&contents.layers[i])) package.layers[i] = *file;
    if (auto* pixels = std::get_if<Bytes>(&contents.layers[i]); pixels && *pixels)
      jobs.push_back([&, i, pixels] { package.layers[i] = encodePng(contents.size, *pixels); });
  }
  if (contents.preview.pixels) {
    jobs.push_back([&] { package.thumbnail = encodeThumbnail(contents.preview, contents.size); });
    jobs.push_back([&] { package.preview = encodePreview(contents.preview, contents.size); });
  }
  runTogether(jobs, 2);  // somebody draws on meanwhile
  for (size_t i = 0; i < contents.layers.size(); ++i)
    if (auto* pixels = std::get_if<Bytes>(&contents.layers[i]); pixels && *pixels && package.layers[i].isEmpty())
      package.complete = false;

  QVariantList layers = contents.properties.value("Layers").toList();
  for (int i = 0; i < layers.size() && i < int(package.layers.size()); ++i) {
    QVariantMap layer = layers[i].toMap();
    layer.remove("File");
    if (!package.layers[size_t(i)].isEmpty()) layer.insert("File", layerEntryName(i));
    layers[i] = layer;
  }
  package.properties = contents.properties;
  package.properties.insert("Layers", layers);
  return package;
}

std::optional<Error> writePackage(const QString& path, const DrawingPackage& package, Place place,
                                  const QByteArray& stamp) {
  if (!package.complete) return Error{.domain = "DrawingPackage", .text = "The drawing couldn't be saved."};
  const Files& files = app().files;
  QString scratch = makeBuildingSite(QFileInfo(path).path());
  QString built = scratch + '/' + QFileInfo(path).fileName();
  qint64 bytes = 0;
  bool whole = !scratch.isEmpty();
  auto add = [&](const QString& name, const QByteArray& data) {
    bytes += data.size();
    whole = whole && (data.isEmpty() || Files::writeWhole(built + '/' + name, data));
  };
  for (size_t i = 0; i < package.layers.size(); ++i) add(layerEntryName(int(i)), package.layers[i]);
  add("Parent.jpg", package.parent);
  add("QuickLook/Thumbnail.png", package.thumbnail);
  add("QuickLook/Preview.jpg", package.preview);
  QByteArray properties = writePlist(package.properties);
  whole = whole && !properties.isEmpty();
  add("Properties.plist", properties);

  whole = whole && (stamp.isEmpty() || !QFileInfo::exists(path) || packageStamp(path) == stamp);
  whole = whole && (place == Place::MustBeFree ? files.addPackage(path, built) : replaceDrawing(path, built));
  std::optional<Error> error;
  if (!whole) error = writeError(path, bytes);
  if (whole)
    QDir().rmdir(scratch);  // unless something of the old package couldn't be moved out of it
  else if (!scratch.isEmpty())
    files.remove(scratch);
  return error;
}

QByteArray packageStamp(const QString& path) {
  QByteArray stamp;
  const QDir contents(packageContents(path));  // somebody may have copied a package of the cloud by hand
  for (const QFileInfo& entry : contents.entryInfoList(QDir::Files | QDir::Hidden, QDir::Name)) {
    struct stat state {};
    if (!isDrawingFile('/' + entry.fileName())) continue;  // a file manager may have left its own
    if (::stat(QFile::encodeName(entry.filePath()).constData(), &state) != 0) continue;
    stamp += entry.fileName().toUtf8() + ' ' + QByteArray::number(qint64(state.st_size)) + ' ' +
             QByteArray::number(qint64(state.st_mtim.tv_sec)) + '.' +
             QByteArray::number(qint64(state.st_mtim.tv_nsec)) + '\n';
  }
  return stamp;
}
