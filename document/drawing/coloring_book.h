#pragma once
// The two colouring books: their pages ship with the application, the user's colouring lies in the documents folder.

#include "document/drawing/coloring_page.h"
#include "document/folders/drawing_entry.h"

class ColoringBook {
 public:
  enum Kind { Fenwyn, Pimm };
  explicit ColoringBook(Kind kind) : kind_(kind) {}

  QString key() const { return kind_ == Fenwyn ? "fenwyn" : "pimm"; }
  QList<ColoringPage> pages() const;
  DrawingEntries entries() const;  // last page first

 private:
  Kind kind_;
};
