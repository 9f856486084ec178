#pragma once
// How what is shared becomes files.

#include "document/formats/export.h"
#include "sharing/sheet/share.h"
#include "sharing/sheet/waiting.h"

struct ExportFormat {
  Exporter write;
  const char* ending;
};
constexpr ExportFormat kFlatPng{exportFlatPng, ".png"}, kTransparentPng{exportTransparentPng, ".png"},
    kPsd{exportPsd, ".psd"}, kPackage{exportPackage, ".qlk"}, kLayerFiles{exportLayers, ""};

// Files in a private folder of their own. Whoever gets them discards or lends it.
struct Exported {
  QString path;            // the drawing's file, or the folder with those of several
  QStringList files;       // one for each drawing; a blank one may have none
  bool isComplete = true;  // otherwise the user has been told, and the activity counts as failed
  void discard() const;
  void lend() const;  // to another program, for a day
};

// On workers, one drawing at a time. Of several, one that can't be read is left out; when there is no space or memory
// for a file, those before it stay. Without any file, or cancelled, nothing is left and `done` gets nothing; the user
// knows why.
// `finish` runs on a worker, too, and may make something else of the files.
using FinishExport = std::function<std::optional<Error>(Exported&)>;
void exportShare(const Share& share, ExportFormat format, std::function<void(std::optional<Exported>)> done,
                 const Waiting& waiting = Waiting(), FinishExport finish = {});

// The flat picture of a single drawing, without a file; null: it can't be made, and the user knows. `prepare` runs on
// the worker, and may make something of it.
void withFlatPicture(const Share& share, std::function<void(const QImage&)> use,
                     std::function<std::optional<Error>(const QImage&)> prepare = {});
