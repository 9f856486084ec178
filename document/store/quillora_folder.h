#pragma once
#include <QImage>
#include <QVariantMap>

#include "document/folders/drawing_entry.h"
#include "services/base.h"

class View;

// The record of one gallery folder. The folders of drawings, the information folders and the community folder
// derive from it; this base has no drawings and no cover.
class QuilloraFolder : public Object {
 public:
  // Reads "UUID" and "title".
  explicit QuilloraFolder(const QVariantMap& dictionary);

  virtual QVariantMap descriptor() const;
  virtual DrawingEntries folderDescriptor() { return {}; }  // oldest first
  virtual DrawingEntry fileDescriptorAtIndex(int index) { return {}; }
  virtual int numberOfDrawings() { return 0; }
  virtual Ref<View> visual() { return {}; }  // a new cover, made by the folders that live among the views
  virtual void loadVisual() {}
  virtual void unloadVisual() {}
  virtual QImage thumbnailAtIndex(int index) { return {}; }
  virtual QImage imageAtIndex(int index) { return {}; }
  virtual QString backgroundImageName() const { return {}; }  // behind the drawings while the folder is shown
  virtual QImage backgroundImage() const { return {}; }
  virtual void setInfoViewsVisible(bool visible, bool animated) {}

  QString UUID() const { return uuid_; }
  void setUUID(const QString& uuid) { uuid_ = uuid; }
  QString title() const { return title_; }
  void setTitle(const QString& title) { title_ = title; }

 private:
  QString uuid_, title_;
};
