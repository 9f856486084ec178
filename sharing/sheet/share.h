#pragma once
// What a share sheet is about. Nothing is read or written until an activity asks for it.

#include <QImage>
#include <QRectF>
#include <functional>
#include <optional>
#include <vector>

struct Share {
  struct Drawing {
    QString name;     // of its files, without an ending
    QString package;  // empty: it has none yet
    bool isOnCanvas = false;
  };
  enum class Kind { Drawing, Folder, Selection };

  static Share ofCanvas();  // dries wet paint
  static Share ofPackage(const QString& package);
  static Share ofSeveral(Kind kind, const QString& title, const std::vector<Drawing>& drawings);
  static bool isPossible(const QString& package);  // it has a picture, and that is within reach

  void withThumbnail(const std::function<void(const QImage&)>& use) const;  // later, if it lies in the cloud

  Kind kind = Kind::Drawing;
  QString title;
  QImage thumbnail;
  std::vector<Drawing> drawings;
  std::function<void()> deleteImage;  // none: it can't be deleted from here
  std::optional<QRectF> sourceFrame;  // the button that menus stand under, in the window
};
