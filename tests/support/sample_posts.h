#pragma once
// A community to look at, in the current app's own database.

#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"

inline Record samplePost(const QImage& picture, const QString& user, const QString& title, double daysOld = 2) {
  Record post = Record::create("Images");
  post.created = Record::now() - qint64(daysOld * community::kDay);
  post.set("user", user);
  post.set("name", community::escaped("Sketch club"));
  post.set("title", community::escaped(title));
  post.set("width", QString::number(picture.width()));
  post.set("height", QString::number(picture.height()));
  community::fillMissingFields(post);
  post.setAsset("file", community::jpegOf(picture, 80));
  post.setAsset("preview", community::createReduceVersionOf(picture, 1024, 60));
  post.setAsset("thumbnail", community::createReduceVersionOf(picture, 306, 60));
  return post;
}

inline QImage samplePainting(int number) {
  const QImage painting(app().bundle.path(QString("quillora.folders.drawing.%1.jpg").arg(number % 6 + 1)));
  const QImage small = painting.scaled(800, 600, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  return number % 5 == 1 ? small.copy(175, 0, 450, 600) : small;
}

// All are featured, and each has one like less than the one before it; the last has none. Answers their names.
inline QStringList addSamplePosts(int count) {
  RecordDatabase& database = RecordDatabase::shared();
  database.save(nullptr, Record::create("Users", "club"));
  QStringList names;
  for (int i = 0; i < count; ++i) {
    Record post = samplePost(samplePainting(i), "club", QString("Study no. %1").arg(i + 1), 2 + i);
    post.set("featured", 1);
    post.set("voteCount", count - 1 - i);
    database.save(nullptr, post);
    names << post.id;
    for (int like = 0; like < count - 1 - i; ++like) {
      Record vote = Record::create("Votes");
      vote.set("image", post.id);
      vote.set("user", like == 0 ? "club" : QString("member %1").arg(like));
      vote.set("createdAt", post.created);
      database.save(nullptr, vote);
    }
  }
  loop().settle();
  return names;
}
