#pragma once
// The drawing on the canvas: its state, its package, and which of its layers changed since that was written.

#include <QImage>
#include <QSizeF>
#include <optional>
#include <set>

#include "document/drawing/coloring_page.h"
#include "document/drawing/drawing_state.h"
#include "document/drawing/layer_loader.h"
#include "document/drawing/layer_reader.h"
#include "document/package/package.h"
#include "services/base.h"

class QuilloraDocument : public Object {
 public:
  static Ref<QuilloraDocument> currentDocument();  // none: nothing is open
  static void setCurrentDocument(const Ref<QuilloraDocument>& document);

  // A drawing that is or will be stored at `path`. Without a size it has the canvas's.
  explicit QuilloraDocument(const QString& path, QSizeF size = {});

  // Follows the package when it, or a folder above it, is moved by this program.
  QString fileURL() const { return path_; }
  void setFileURL(const QString& path) { path_ = path; }
  QString name() const;  // its last part

  // Such a drawing has no package and is never stored as one; its path is that of the colouring.
  std::optional<ColoringPage> coloringPage;

  // Layers whose pixels changed since the last save; the engine bridge adds to them.
  std::set<int> modifiedLayers;

  DrawingState state;
  void readDrawingColors();  // the state's two colours become what is chosen on the screen
  int color0Index() const;   // in the current palette; −1: not there
  int color1Index() const;

  QSizeF documentSize() const { return size_; }  // pixels, zero until known
  double documentWidth() const;
  double documentHeight() const;

  // The community picture that the drawing was started from. It is shown until the user hides it.
  void addCommunityParent(const QImage& image, const QString& record, const QString& user);
  QByteArray communityParentFile() const { return package_.parent; }  // a JPEG; empty: there is none

  QVariantMap metaDataDict() const { return package_.properties; }  // as last read or written
  QImage thumbImage() const;
  QImage previewImage() const;

  // Opening: takes over what was read, then shows it. The canvas has its size already. `tools`: what the user goes on
  // with; otherwise it is the drawing's own.
  void loadFromContents(DrawingPackage package);
  void loadDocumentImages(const LayerLoader::Layers& pictures, const DrawingState* tools = nullptr);

  // Whether closing it now would lose something. Once its version has gone, or somebody else's save has followed it,
  // only a new picture counts: a colour in hand brings nothing back, and makes no second drawing.
  bool hasChanges() const;
  bool hasNewPicture() const;  // strokes, layers and their settings, paper

  // Ahead of a save, between frames. Whether there is more to read, so that the save had better wait.
  bool readNextPart();
  // Saving: takes everything from the canvas at once, so that the canvas may go on or show another drawing while the
  // contents are written. A document that isn't the current one gives what it has stored. Ends with one of the others.
  std::variant<PackageContents, Error> prepareContents();
  void wasSaved(DrawingPackage package);
  void wasNotSaved();
  std::optional<QVariantMap> toolsBeingSaved() const;  // they are all that has changed

  bool isStored() const { return stored_; }    // there is, or was, a package of this drawing
  bool isIn(const QString& package) const;     // before its first save another one may have got its name
  QByteArray stamp() const { return stamp_; }  // of the package, as last read or written
  bool isPackageAt(const QString& path) const { return stored_ && packageStamp(path) == stamp_; }
  bool wasChangedElsewhere() const;         // it is there, but not as this document left it
  bool isProtected() const;                 // it came from a disk that can only be read, and can't give way to another
  bool wasFollowed() const;                 // that comes from another device, which had this version
  void wasTurned(Orientation orientation);  // in its package, by the gallery
  Lineage lineage;                          // in the cloud: the version that it was read from or saved as
  void startAnewAt(const QString& path);    // its next save makes a new package there
  // The version left in the cloud by that, if `package` has the same picture; empty: it has another, or there is none.
  QString versionLeftBehind(const DrawingPackage& package) const;
  // A new page, from its start on until something is done with it, also over a new start of the program: whoever
  // leaves it doesn't miss it.
  void startBlank() { blank_ = stateToSave(); }
  bool isBlank() const;
  // Into the cloud, out of it or within, by the store. See Transferred.
  void wasTransferred(const QByteArray& original, const Lineage& now);

 private:
  QSizeF sizeOnCanvas() const;
  bool hasGone() const;              // from the cloud
  DrawingState stateToSave() const;  // with the colours that are chosen on the screen now
  void updateStamp();
  std::optional<Error> readPixels(PackageContents& contents);
  void followChanges();

  QString path_;
  QSizeF size_;
  DrawingPackage package_;
  std::optional<DrawingState> unchanged_;  // as it was when it was opened or last saved
  std::optional<DrawingState> blank_;      // as it was when it was started, unless it was painted on, moved or turned
  LayerReader reader_;
  std::set<int> beingRead_;  // layers that changed before
  struct {
    std::set<int> modifiedLayers;
    std::optional<DrawingState> state;
    bool isPicture = true;
  } beingSaved_;
  QByteArray stamp_;
  QString leftBehind_;
  bool stored_ = false;
};

// Gives the drawing on the canvas as many layers with default settings.
void configureNumberOfLayers(int count);
