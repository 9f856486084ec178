#pragma once
// What a share sheet is about, and how it becomes files. Nothing is read or written until an activity asks for it.

#include <QImage>
#include <QRectF>

#include "document/formats/export.h"
#include "sharing/sheet/waiting.h"

struct Share {
  struct Drawing {
    QString name;     // of its files, without an ending
    QString package;  // empty: it has none yet
    bool isOnCanvas = false;
  };
  enum class Kind { Drawing, Folder, Selection };

  static Share ofCanvas();  // dries wet paint
  static Share ofPackage(const QString& package);
  static Share ofSeveral(Kind kind, const QString& title, const std::vector<Drawing>& drawings);
  static bool isPossible(const QString& package);  // it has a picture, and that is within reach

  void withThumbnail(const std::function<void(const QImage&)>& use) const;  // later, if it lies in the cloud

  Kind kind = Kind::Drawing;
  QString title;
  QImage thumbnail;
  std::vector<Drawing> drawings;
  std::function<void()> deleteImage;  // none: it can't be deleted from here
  std::optional<QRectF> sourceFrame;  // the button that menus stand under, in the window
};

struct ExportFormat {
  Exporter write;
  const char* ending;
};
constexpr ExportFormat kFlatPng{exportFlatPng, ".png"}, kTransparentPng{exportTransparentPng, ".png"},
    kPsd{exportPsd, ".psd"}, kPackage{exportPackage, ".qlk"}, kLayerFiles{exportLayers, ""};

// Files in a private folder of their own, which goes by itself after a day.
struct Exported {
  QString path;            // the drawing's file, or the folder with those of several
  QStringList files;       // one for each drawing; a blank one may have none
  bool isComplete = true;  // otherwise the user has been told, and the activity counts as failed
  void discard() const;
};

// On workers, one drawing at a time. Of several, one that can't be read is left out; when there is no space or memory
// for a file, those before it stay. Without any file nothing is left and `done` gets nothing; the user is told.
// `finish` runs on a worker, too, and may make something else of the files.
using FinishExport = std::function<std::optional<Error>(Exported&)>;
void exportShare(const Share& share, ExportFormat format, std::function<void(std::optional<Exported>)> done,
                 const Waiting& waiting = Waiting(), FinishExport finish = {});
