#include "sharing/community/records/community_listing.h"

#include "services/app.h"
#include "services/plist.h"
#include "sharing/community/records/community_folder.h"

namespace {

constexpr double kReuse = 1, kPatience = 2;  // seconds

QString cacheFile() { return app().files.caches + "/CommunityRequests.plist"; }

Completion whileAlive(Object* owner, Completion done) {
  return [alive = Weak<Object>(owner), done = std::move(done)](Failure failure) {
    if (alive) done(failure);
  };
}

}  // namespace

CommunityListing::CommunityListing(QuilloraCommunityFolder& folder)
    : CloudkitHelperBase(folder), writes_(make<Queue>()) {
  loadCacheForRequest();
}

void CommunityListing::queryWithType(QueryType type, Object* owner, Completion done) {
  if (type == type_ && arrived_ && switchedAt_ && loop().now() - *switchedAt_ < kReuse) return done({});
  if (type != type_) switchedAt_ = loop().now();
  type_ = type;
  records_.clear();
  next_.reset();
  arrived_ = false;
  int request = ++request_;
  done = whileAlive(owner, std::move(done));

  auto showKeptPage = [this, done](Failure failure) {
    records_ = firstPages_.value(type_);
    for (const Record& post : std::as_const(records_))
      if (!folder_.post(post.id)) folder_.remember(post);
    done(failure);
  };
  loop().after(kPatience, this, "fallback", [=, this] {
    if (!firstPages_.value(type_).isEmpty()) showKeptPage({});
  });
  auto end = [=, this](Failure failure) {
    loop().cancel(this, "fallback");
    logFailure("error--------", failure);
    if (failure)
      showKeptPage(failure);
    else
      done({});
  };
  folder_.setUserRecordID([=, this](Failure failure) {
    if (request != request_) return;
    if (failure) return end(failure);
    if (type != QueryType::Voted) queryWithPredicate(end);  // before the votes, which it needn't wait for
    folder_.votes().updateAllMyVotes([=, this](Failure failure) {
      if (type == QueryType::Voted && request == request_) {
        if (failure)
          end(failure);
        else
          queryWithPredicate(end);
      }
    });
  });
}

void CommunityListing::queryWithPredicate(Completion done) {
  auto arrive = [this, done, request = request_](RecordPage page, Failure failure) {
    if (request != request_) return;
    if (failure) return done(failure);
    records_.clear();
    next_ = page.next;
    arrived_ = true;
    take(type_ == QueryType::Featured ? fromFirstLandscape(page.records) : page.records);
    firstPages_[type_] = records_;
    saveCacheForRequest();
    done({});
  };
  auto query = community::getPredicateFromType(type_, folder_.viewer());
  if (query)
    database_.query(this, *query, arrive);
  else
    arrive({}, {});
}

void CommunityListing::queryCurrentCursor(Object* owner, Completion done) {
  if (!next_) return done({});
  int request = request_;
  auto attempt = [this, request, query = *next_](Completion ended) {
    if (request != request_) return ended({});
    database_.query(this, query, [=, this](RecordPage page, Failure failure) {
      if (!failure && request == request_) {
        next_ = page.next;
        take(page.records);
      }
      ended(failure);
    });
  };
  withRetries(this, attempt, [this, request, done = whileAlive(owner, std::move(done))](Failure failure) {
    if (request == request_) done(failure);
  });
}

void CommunityListing::take(const Records& page) {
  records_ += page;
  for (const Record& post : page) {
    folder_.remember(post);
    if (!community::hasSize(post)) folder_.requestRepairOn(post.id);
  }
  folder_.updateMissingFieldsReccords(page);
}

void CommunityListing::forget(const QString& post) {
  auto isIt = [&](const Record& record) { return record.id == post; };
  records_.removeIf(isIt);
  for (Records& page : firstPages_) page.removeIf(isIt);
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
      firstPages_[QueryType(type.toInt())] << post;
    }
  }
}

void CommunityListing::saveCacheForRequest() {
  writes_->add([firstPages = firstPages_, file = cacheFile()] {
    QVariantMap pages;
    for (auto [type, posts] : firstPages.asKeyValueRange()) {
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
