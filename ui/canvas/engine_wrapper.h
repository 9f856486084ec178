#pragma once
// The engine bridge: the one object through which panels and documents work on the layers of the open drawing. It keeps
// the drawing's state in step with the engine, also through undo and redo, so that nobody has to ask the engine.

#include <QByteArray>
#include <functional>
#include <memory>
#include <vector>

#include "document/drawing/drawing_state.h"
#include "document/drawing_host.h"
#include "engine/undo/undo_record.h"

class QuilloraEngineWrapper : public Object, public DrawingLayers {
 public:
  QuilloraEngineWrapper();
  ~QuilloraEngineWrapper() override;
  static QuilloraEngineWrapper& sharedInstance();  // the current app's

  // Ready: the canvas has its surface, and the engine may be used. Set by the canvas.
  bool isReady() const { return ready_; }
  void setReady(bool ready);
  float defaultTimeConstant() const { return defaultTimeConstant_; }
  void setDefaultTimeConstant(float seconds);

  // Layers; 0 is the bottom one. An index out of range is logged and changes nothing.
  const LayerList& layersInfo() const { return drawingOnCanvas().layers; }
  int numberOfLayers() const { return int(layersInfo().size()); }
  int places() const { return places_; }  // another number as soon as an index may mean another layer
  int currentLayerIndex() const { return drawingOnCanvas().currentLayerIndex; }
  void setCurrentLayerIndex(int index) override;  // clamped; the engine follows when wet paint has dried
  bool isLayerHiddenAtIndex(int index) const;
  bool isLayerAlphaLockedAtIndex(int index) const;
  double layerOpacityAtIndex(int index) const;  // percent
  BlendMode layerBlendModeAtIndex(int index) const;
  void setLayerHidden(bool hidden, int index, bool refresh = true);
  void setLayerAlphaLocked(bool locked, int index, bool refresh = true);
  void setLayerBlendMode(BlendMode mode, int index, bool refresh = true);
  // While a slider moves: notify off. Once when it is let go: notify on, which makes the one undo step.
  void setLayerOpacity(double percent, int index, bool notify, bool refresh = true);
  void configureNumberOfLayers(int count) override;  // new ones, in the drawing's state alone

  // These dry first and are undone in one step. Where nothing is said, the caller selects the layer that is current
  // now. Undo and redo select by themselves.
  void addLayer() { addLayerAt(currentLayerIndex() + 1); }  // above the current one
  void addLayerAt(int place);
  void duplicateLayerAtIndex(int index);
  void deleteLayerAtIndex(int index);  // never the bottom one; selects a layer itself
  void mergeLayerAtIndex(int first, int second);
  void moveLayerFrom(int from, int to);

  // Drying. dryIfNeeded() has dried when it returns. The form with a completion may show an overlay first, when drying
  // takes noticeable time.
  void dryIfNeeded() override;
  void dryIfNeededWithCompletion(std::function<void()> done);
  void scheduleDry();   // after the delay that the loaded preset asks for
  void putOffDrying();  // what waits to dry waits as long as after a stroke
  void cancelScheduledDry();

  // Steps since the drawing was opened or saved.
  int stackedEvents() const { return drawingOnCanvas().stackedEvents; }
  void setStackedEvents(int count) { drawingOnCanvas().stackedEvents = count; }
  void resetUndoStack();
  std::vector<UndoRecord::Kind> takeUndone() { return std::exchange(undone_, {}); }  // since this was last asked
  Signal<int> layerModified;  // pixels, settings or place: its picture in the panel is an old one

  // The drawing mask: a file or canvas-size RGBA pixels, bottom row first; strokes stay in the region they began in.
  bool isMaskEnabled() const { return maskEnabled_; }
  void setMaskEnabled(bool enabled);
  void setMaskFileName(const QString& name) override;
  void setMaskPixels(const QByteArray& pixels);  // they lie over the file: without them a colouring page has it again

  void copyStickerToPasteBoard(const QString& whyNone);  // what is told when nothing floats
  void explainHiddenPaint();                             // when paint has just gone to a layer that nobody sees
  void explainLockedPaint();  // when the layer's lock has kept all of it out; also inside a frame
  void applySticker();        // lays it down

 private:
  struct Listener;
  void refreshCanvas(bool atOnce = false);
  void updateViewController();
  void updateUndoRedoDisplay();
  void sendMask();
  LayerSettings* layerAt(int index, const char* operation) const;  // none, and logged, when it isn't there
  LayerList& layersToRearrange();                                  // the only way to give them other places

  std::shared_ptr<Listener> listener_;
  std::vector<UndoRecord::Kind> undone_;
  int places_ = 0;
  QString maskFileName_;
  QByteArray maskPixels_;
  float defaultTimeConstant_ = 0.03f;
  double lastDarkening_ = 0;  // how long the last drying that darkens edges took, seconds
  static constexpr double kNever = std::numeric_limits<double>::infinity();
  double driesAt_ = kNever;  // on the loop's clock
  bool ready_ = false, maskEnabled_ = true;
};
