#pragma once
// What moderators do to records. Whether the user may is the database's decision. Every completion runs once.

#include "sharing/community/records/helper_base.h"

enum class RecordChange { ToValue, AddFlag, RemoveFlag };

class CommunityModeration : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;

  // Of a post, or "userFlags" of a member.
  void changeRecord(const QString& name, const QString& key, qint64 value, RecordChange change, Completion done);
  void hideAllPostForUser(const QString& user, Completion done);
  void getAllReportsForImage(const QString& post, Object* owner, RecordDatabase::Answer<Records> answer);
};
