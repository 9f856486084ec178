#pragma once
// What moderators do to records. Whether the user may is the database's decision. Every completion runs once.

#include "sharing/community/records/helper_base.h"

class CommunityModeration : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;

  void changeRecord(const QString& post, const QString& key, qint64 value, Completion done);
  void changeUserFlag(const QString& user, QuilloraCommunityUserFlags flag, bool add, Completion done);
  void hideAllPostForUser(const QString& user, Completion done);
  void rotateImage(const QString& post, bool clockwise, Completion done);  // its three pictures, by a quarter turn
  void getAllReportsForImage(const QString& post, Object* owner, RecordDatabase::Answer<Records> answer);

 private:
  RecordDatabase::Answer<Record> remembering(Completion done);
  void saveRotated(Record post, const QMap<QString, QByteArray>& assets, bool clockwise, Completion done);
};
