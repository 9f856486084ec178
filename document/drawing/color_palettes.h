#pragma once
// The user's colour palettes, kept in "colors.plist", and which colours are the current ones: those of the open
// drawing when it has its own, else the selected palette.

#include <QColor>
#include <QList>
#include <QVariant>
#include <vector>

inline constexpr int kMostColors = 256;  // of a palette that is read from a file: each becomes a button
using Colors = QList<QColor>;

enum class ColorClass { Chromatic = 1, DarkOrGrey = 2 };  // in the order of a palette

class ColorPalettes {
 public:
  static ColorPalettes& shared();  // of the current app

  std::vector<Colors>& colors();  // all palettes
  int index();                    // the selected one
  void setIndex(int index);
  Colors& colorsAtIndex(int index);

  // The live list: change it in place, then write(). Valid until a palette is added or removed.
  Colors& currentColors();
  // Sorts and stores everything. The open drawing then carries these colours itself.
  void write();  // the user is told when it fails

  static Colors defaultColors();
  static Colors blackAndWhiteColors();

  static void sortColors(Colors& colors);
  static ColorClass classificationForChroma(double chroma, int luminosity);

 private:
  void load();
  std::vector<Colors> palettes_;
  int index_ = 0;
  bool loaded_ = false;
  bool damagedFileInPlace_ = false;  // it could not be moved aside, and must not be replaced
  bool failureTold_ = false;
};

// The notice on which colour bars build themselves anew. With "reset" they choose the colours at "index0" and "index1".
inline constexpr const char* kCreateColorPanel = "CreateColorPanel";
void announceCurrentColors(void* sender);  // they are others now; the open drawing's two colours are to be chosen

// Colour measures, for the order of palettes and for the colour bar.
int luminosityOfColor(const QColor& color);  // 0 to 255
double chromaOfColor(const QColor& color);   // 0 to 255
double hueOfColor(const QColor& color);      // degrees, −60 to 300

// Two colours are the same when their whole numbers from 0 to 255 are.
QColor roundedColor(const QColor& color);
int indexOfColor(const Colors& colors, const QColor& color);  // −1: it isn't among them

// As property lists hold colours: three whole numbers from 0 to 255.
int byteOfComponent(double component);
QVariantList bytesOfColor(const QColor& color);
QColor colorFromBytes(const QVariantList& bytes);
