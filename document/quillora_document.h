#pragma once
// The drawing on the canvas: what its package holds, and which of its layers changed since.

#include <QColor>
#include <QImage>
#include <QSizeF>
#include <QVariantMap>
#include <optional>
#include <set>

#include "document/color_palettes.h"
#include "document/package.h"
#include "services/base.h"

class QuilloraDocument : public Object {
 public:
  static Ref<QuilloraDocument> currentDocument();  // none: nothing is open
  static void setCurrentDocument(const Ref<QuilloraDocument>& document);

  // A drawing that is or will be stored at `path`. Without a size it has the canvas's.
  explicit QuilloraDocument(const QString& path, QSizeF size = {});

  QString fileURL() const { return path_; }
  void setFileURL(const QString& path) { path_ = path; }  // the package was moved there
  QString name() const;                                   // its last part

  // Layers whose pixels changed since the last save; the engine bridge adds to them.
  std::set<int> modifiedLayers;

  std::optional<Colors> colors;  // the drawing's own palette
  std::optional<QColor> color0, color1;
  int color0Index() const;  // in the current palette; −1: not there
  int color1Index() const;

  QSizeF documentSize() const { return size_; }  // pixels, zero until known
  double documentWidth() const;
  double documentHeight() const;
  int documentOrientation = 0;
  long long strockCount = 0;
  bool isUsingImportedPhoto = false;

  // The community picture that the drawing was started from.
  void addCommunityParent(const QImage& image, const QString& record, const QString& user);
  QImage communityParentImage;
  QString communityParentImageID, communityParentUserID;
  bool isParentPreviewVisible = false;

  QVariantMap metaDataDict() const { return package_.properties; }  // as last read or written
  QImage thumbImage() const;
  QImage previewImage() const;
  int defaultLayerIndex() const;

  // Opening: take over a package that was read, then hand it to the engine (paper, colours, layers).
  void setPackage(DrawingPackage package);
  void loadDocumentImages();

  // Whether closing it now would lose something.
  bool hasChanges() const;

  // Saving: takes everything from the canvas now, so that it may change or go at once. A document that isn't the
  // current one gives what it has stored. When the package was written, or wasn't, didSave takes the outcome.
  PackageContents takeContents();
  void didSave(const PackageContents& contents, const std::optional<DrawingPackage>& written);
  bool wasStored() const { return stored_; }  // there is, or was, a package of it

 private:
  void refreshDrawingColors();
  QVariantMap currentProperties() const;
  void applyLayerProperties();
  QString path_;
  QSizeF size_;
  DrawingPackage package_;
  bool stored_ = false;
};
