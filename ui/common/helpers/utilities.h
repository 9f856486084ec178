#pragma once
// Aids for developers: fonts and timing. They print to the standard output.

#include <QFont>
#include <QStringList>
#include <functional>

#include "kit/paint/text.h"

inline QFont roundedSystemFont(double size, int weight) { return systemFont(size, weight); }  // ours has one design

struct KWUtilities {
  static QString osVersion();

  static void printFonts();
  static QStringList fontURLs();   // the TrueType files that ship
  static QStringList loadFonts();  // all of them at once; font() loads those of the font table by itself
  static void registerFont(const QString& path);

  // The block calls what it is given when it is through, which may be later.
  using Block = std::function<void(std::function<void()> finish)>;
  static void measure(const Block& block, std::function<void(double seconds)> result);
  static void measure(const QString& name, const Block& block);
};
