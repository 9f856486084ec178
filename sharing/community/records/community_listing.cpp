#include "sharing/community/records/community_listing.h"

#include "services/app.h"
#include "services/plist.h"
#include "sharing/community/records/community_folder.h"

namespace {

constexpr double kReuse = 1, kPatience = 2;  // seconds

// Not among the user defaults: what strangers wrote may be long, and must never cost the user's settings.
QString cacheFile() { return app().files.caches + "/Quillora community request cache.plist"; }

Completion whileAlive(Object* owner, Completion done) {
  return [alive = Weak<Object>(owner), done = std::move(done)](Failure failure) {
    if (alive) done(failure);
  };
}

void logLaunch(const RecordQuery& query) {
  QStringList keys;
  for (const auto& condition : query.conditions) keys << condition.key;
  qCDebug(communityLog, "Predicate : %s", qPrintable(keys.join(", ")));
  qCDebug(communityLog, "Launch %s, %s page", qPrintable(query.type), query.after ? "next" : "first");
}

}  // namespace

CommunityListing::CommunityListing(QuilloraCommunityFolder& folder)
    : CloudkitHelperBase(folder), writes_(make<Queue>()) {
  loadCacheForRequest();
}

void CommunityListing::queryWithType(QueryType type, Object* owner, Completion completion) {
  if (type == lastRequestType_ && arrived_ && lastRequestTime_ && loop().now() - *lastRequestTime_ < kReuse)
    return completion({});
  if (type != lastRequestType_) lastRequestTime_ = loop().now();
  lastRequestType_ = type;
  const Completion ended = startRequest(owner, std::move(completion));
  auto fetch = [=, this] { fetchFirstPage(folder_.getPredicateFromType(type), ended); };
  folder_.setUserRecordID([=, this, request = request_](Failure failure) {
    if (request != request_) return;
    if (failure) return ended(failure);
    if (type != QueryType::Voted) fetch();  // before the votes, which it needn't wait for
    folder_.updateAllMyVotes([=, this](Failure failure) {
      if (type != QueryType::Voted || request != request_) return;
      if (failure)
        ended(failure);
      else
        fetch();
    });
  });
}

void CommunityListing::queryWithPredicate(const std::optional<RecordQuery>& predicate, Object* owner,
                                          Completion completion) {
  fetchFirstPage(predicate, startRequest(owner, std::move(completion)));
}

Completion CommunityListing::startRequest(Object* owner, Completion completion) {
  currentFilterRecords_.clear();
  folder_.forgetEarlierPosts();
  currentRequestCursor_.reset();
  arrived_ = false;
  ++request_;
  completion = whileAlive(owner, std::move(completion));
  loop().after(kPatience, this, "fallback", [this, completion] {
    if (lastRequestsCache_.value(lastRequestType_).isEmpty()) return;
    qCDebug(communityLog, "Request cache added to queue");
    showKeptPage();
    completion({});
  });
  return [this, completion](Failure failure) {
    loop().cancel(this, "fallback");
    if (failure) {
      qCDebug(communityLog, "Request cache added to queue after error");
      showKeptPage();
    }
    completion(failure);
  };
}

void CommunityListing::showKeptPage() {
  currentFilterRecords_ = lastRequestsCache_.value(lastRequestType_);
  for (const Record& post : std::as_const(currentFilterRecords_))
    if (!folder_.getRecordFromID(post.id)) folder_.remember(post);
  qCDebug(communityLog, "Request cache done");
}

void CommunityListing::fetchFirstPage(const std::optional<RecordQuery>& predicate, Completion ended) {
  auto arrive = [=, this, request = request_, start = loop().now()](RecordPage page, Failure failure) {
    if (request != request_) return;
    if (!completionBlockForOperation("first page", failure, page.next.has_value(), start)) return ended(failure);
    currentFilterRecords_.clear();
    currentRequestCursor_ = page.next;
    arrived_ = true;
    take(lastRequestType_ == QueryType::Featured ? fromFirstLandscape(page.records) : page.records);
    lastRequestsCache_[lastRequestType_] = currentFilterRecords_;
    saveCacheForRequest();
    ended({});
    qCDebug(communityLog, "Request distant done");
  };
  if (!predicate) return arrive({}, {});
  logLaunch(*predicate);
  database_.query(this, *predicate, arrive);
}

void CommunityListing::queryCurrentCursorForType(QueryType type, Object* owner, Completion completion) {
  if (!currentRequestCursor_ || type != lastRequestType_) return completion({});
  const int request = request_;
  auto attempt = [this, request, query = *currentRequestCursor_](Completion ended) {
    if (request != request_) return ended({});
    logLaunch(query);
    database_.query(this, query, [=, this](RecordPage page, Failure failure) {
      if (!completionBlockForOperation("next page", failure, page.next.has_value())) {
        qCDebug(communityLog, "Relauching cursor request ");
      } else if (request == request_) {
        currentRequestCursor_ = page.next;
        take(page.records);
      }
      ended(failure);
    });
  };
  withRetries(this, attempt, [this, request, done = whileAlive(owner, std::move(completion))](Failure failure) {
    if (request == request_) done(failure);
  });
}

void CommunityListing::take(const Records& page) {
  currentFilterRecords_ += page;
  for (const Record& post : page) {
    folder_.remember(post);
    if (!community::hasSize(post)) folder_.requestRepairOn(post.id);
  }
  folder_.updateMissingFieldsReccords(page);
}

void CommunityListing::forget(const QString& post) {
  auto isIt = [&](const Record& record) { return record.id == post; };
  currentFilterRecords_.removeIf(isIt);
  for (Records& page : lastRequestsCache_) page.removeIf(isIt);
  saveCacheForRequest();
}

Records CommunityListing::fromFirstLandscape(Records posts) {
  auto isLandscape = [](const Record& post) { return post.integer("width") > post.integer("height"); };
  return Records(std::ranges::find_if(posts, isLandscape), posts.end());
}

void CommunityListing::loadCacheForRequest() {
  const QVariantMap pages = readPlistFile(cacheFile()).toMap();
  for (auto [type, page] : pages.asKeyValueRange()) {
    for (const QVariant& kept : page.toList()) {
      Record post{.type = "Images", .fields = kept.toMap()};
      post.id = post.fields.take("id").toString();
      lastRequestsCache_[QueryType(type.toInt())] << post;
    }
  }
}

void CommunityListing::saveCacheForRequest() {
  writes_->add([requests = lastRequestsCache_, file = cacheFile()] {
    QVariantMap pages;
    for (auto [type, posts] : requests.asKeyValueRange()) {
      QVariantList page;
      for (Record post : posts) {
        post.fields["id"] = post.id;
        page << post.fields;
      }
      pages[QString::number(int(type))] = page;
    }
    Files::writeWhole(file, writePlist(pages, true));
  });
}
