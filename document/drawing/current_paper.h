#pragma once
// The paper under the drawing on the canvas, and the paper that new drawings start with.

#include <QSizeF>
#include <QString>
#include <QVariantMap>
#include <array>
#include <optional>
#include <span>

struct PaperChoice {
  QString name;  // of its picture's file; empty: plain
  std::array<float, 4> color{1, 1, 1, 1};
  bool operator==(const PaperChoice&) const = default;

  // Those of a package that tell its paper.
  static PaperChoice fromProperties(const QVariantMap& properties);
  QVariantMap properties() const;
};

// It belongs to the state of the open drawing, so whoever changes it sends it: a paper that is only being chosen is a
// PaperChoice.
class CurrentPaper {
 public:
  static CurrentPaper& shared();  // of the current app

  const PaperChoice& choice() const;
  const QString& paperName() const { return choice().name; }
  const std::array<float, 4>& paperColor() const { return choice().color; }
  void choose(const PaperChoice& choice);  // "Plain" is plain, and so is a name that isn't a plain file name

  // Sends the paper to the engine, which clears the bottom layer; `record` makes that one undo step.
  void setPaper(bool record = true);
  void followEngine();  // after such a step was undone or redone

  // What new drawings start with.
  QSizeF paperSize() const { return size_.value_or(defaultPaperSize()); }  // pixels
  void setPaperSize(QSizeF size) { size_ = size; }
  static QSizeF defaultPaperSize();
  static QString defaultPaperName();
  static std::array<float, 4> getDefaultPaperColor();
  static PaperChoice defaultChoice() { return {defaultPaperName(), getDefaultPaperColor()}; }
  static void storeDefaults(const PaperChoice& choice, QSizeF size = shared().paperSize());

  // The colour mixed last.
  static std::array<float, 4> lastColor();
  static void storeLastColor(const std::array<float, 4>& color);

  // The papers on offer; the first is plain.
  struct Texture {
    const char *name, *title;
  };
  static std::span<const Texture> textures();
  static int indexOfPaperName(const QString& name);  // 0 when it isn't one of them

 private:
  std::optional<QSizeF> size_;
};
