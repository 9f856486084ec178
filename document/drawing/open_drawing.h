#pragma once
// Opens, starts and saves the drawing on the canvas. Whatever would replace it saves it first, and doesn't replace it
// when that fails.

#include <vector>

#include "document/drawing/quillora_document.h"
#include "document/operation_queue.h"

using Done = std::function<void(bool)>;

class Arrival;
struct Transferred;

class OpenDrawing : public Object {
 public:
  struct Folders {
    std::function<QStringList()> all;  // the Trash, too
    std::function<QString()> open;     // where new drawings are made
  };
  using Read = std::variant<OpenedPackage, PackageFault>;
  OpenDrawing(Ref<OperationQueue> operations, Folders folders);

  void open(const QString& package, Done done);
  void letNextBeTooLarge() { tooLarge_ = TooLarge::Open; }
  void expectToOpen(OpenedPackage madeNow);  // soon: its pictures are held until then
  void open(const ColoringPage& page, Done done);
  void startNew(QSizeF size, Done done);  // pixels
  // What another device has saved takes the place of an open drawing that hasn't changed here. `isFree` is asked again
  // when it has been read.
  void showNewerVersion(std::function<bool()> isFree);
  // Every stroke belongs to a drawing: when by then none is open, or still this one that was deleted, a new one starts.
  void startNewInsteadOf(const Ref<QuilloraDocument>& gone, QSizeF size);
  // Asked for while another save runs, it follows that one.
  void save(Done done);

  // A drawing was moved, perhaps this one: whoever knows it by its path follows.
  static void follow(const Transferred& drawing);
  static void followOtherDevices();  // after each look at the cloud: they may have moved the one on the canvas
  void leaveCloud();  // without its package, which may be out of reach: the next save makes one on this device

  // For operations that have their turn.
  void saveChanges(Done done);                   // as often as it takes: the user may go on painting meanwhile
  void saveIfAsked(std::function<void()> then);  // a save needn't wait for the end of a long one
  QString freePackage(const QString& folder) const;

  bool isThumbReady() const { return thumbReady_; }
  Signal<> saved;
  Signal<const QuilloraDocument&> leftBlank;  // another drawing has taken the place of a page with nothing on it

 private:
  void saveNow(Done done);
  void readAhead(const Ref<QuilloraDocument>& document, const std::function<void()>& then);
  void takeAndWrite(const Ref<QuilloraDocument>& document, Done done);
  void write(const Ref<QuilloraDocument>& document, const DrawingPackage& package, Done done);
  void writeInCloud(const Ref<QuilloraDocument>& document, const DrawingPackage& package, Done done);
  void writeOnDeviceInstead(const Ref<QuilloraDocument>& document, const DrawingPackage& package, Done done);
  void startAnewOnDevice(QuilloraDocument& document) const;
  QString placeOf(QuilloraDocument& document) const;
  void openRescuedCopy(const QString& damagedPackage, const std::shared_ptr<Read>& read, TooLarge tooLarge,
                       const Ref<Arrival>& arrival, Done done);
  void load(const QString& package, const std::shared_ptr<Read>& read, const Ref<Arrival>& arrival, Done done);
  void show(const QString& package, Read read, const LayerLoader::Layers& layers, Done done);
  void replaceOnCanvas(const Ref<QuilloraDocument>& document);
  void showInParts(Done done);
  void replacePicture(OpenedPackage opened, const LayerLoader::Layers& layers);
  void startNewNow(const QString& folder, QSizeF size, Done done);

  Ref<OperationQueue> operations_;
  Folders folders_;
  bool saveAsked_ = false, thumbReady_ = true;
  TooLarge tooLarge_ = TooLarge::Refuse;
  std::shared_ptr<const OpenedPackage> expected_;
  std::vector<Done> waitingForSave_;
  QString notShown_;  // the newer version that can't be
};
