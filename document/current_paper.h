#pragma once
// The paper under the drawing on the canvas: its picture, colour and, for a new drawing, its size.

#include <QSizeF>
#include <QString>
#include <array>
#include <vector>

class CurrentPaper {
 public:
  static CurrentPaper& shared();  // of the current record

  QString paperName() const { return name_; }  // file name; empty: plain
  void setPaperName(const QString& name);      // "Plain" is plain, and so is a name that isn't a plain file name
  std::array<float, 4> paperColor{1, 1, 1, 1};
  QSizeF paperSize;  // pixels

  // Sends the paper to the engine; `record` makes that one undo step.
  void setPaper(bool record = true);
  // Such a step was undone or redone: the engine has the other paper again, and so does this.
  void undone();
  void redone();

  // What new drawings start with.
  static QSizeF defaultPaperSize();
  static QString defaultPaperName();
  static std::array<float, 4> getDefaultPaperColor();
  void loadDefaults();  // makes them the current paper
  void storeDefaults() const;

  // The papers in the order of the paper row; 0, 14 and 15 are plain.
  static constexpr int paperCount = 16;
  static QString paperNameAtIndex(int index);
  static int indexOfPaperName(const QString& name);  // 0 when it isn't in the row

 private:
  struct Sheet {
    QString name;
    std::array<float, 4> color{1, 1, 1, 1};
  };
  void exchange(Sheet& other);
  QString name_;
  Sheet sent_;                 // the engine's
  std::vector<Sheet> others_;  // of the steps; each step exchanges its sheet with the engine's
  std::size_t steps_ = 0;      // that are done
};
