// Measures a community of 100,000 posts and 1,000,000 likes, in a file and on a server: name, result, goal. A number
// as its argument is another count of posts. libraries: screens
#include <QApplication>
#include <QElapsedTimer>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <cstdio>

#include "sharing/community/screens/community_screen.h"
#include "tests/support/postgres_server.h"
#include "tests/support/sample_posts.h"
#include "tools/src/frames.h"

namespace {

using QueryType = QuilloraCommunityQueryType;

bool missed = false;

void report(const QString& what, double value, double goal, const char* unit = "ms") {
  std::printf("%-50s %8.1f %s %8.1f %s%s\n", qPrintable(what), value, unit, goal, unit, value > goal ? "  MISSED" : "");
  missed |= value > goal;
}

// All posts share the thumbnail of the one that is there. One in two thousand is the user's.
QStringList filling(int posts, const QString& user) {
  auto numbers = [](int count) {
    return QString("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < %1) ").arg(count);
  };
  return {numbers(posts) + R"(INSERT INTO "Images" (id, creator, created, tag, "user", width, height, thumbnail, hidden,
            reported, "importPhoto", "parentDrawing", "voteCount", featured, inspiring)
            SELECT 'p' || i, 'x', i, 1, CASE WHEN i % 2000 = 0 THEN ')" +
              user + R"(' ELSE 'u' || (i % 999) END,
              CASE WHEN i % 4 = 1 THEN '450' ELSE '800' END, '600', (SELECT id FROM assets WHERE field = 'thumbnail'),
              0, 0, 0, '', i % 21, CASE WHEN i % 50 = 0 THEN 1 WHEN i % 10 = 0 THEN 2 END,
              CASE WHEN i % 70 = 0 THEN 1 END FROM n)",
          numbers(10 * posts) + QString(R"(INSERT INTO "Votes" SELECT 'v' || i, 'x', i, 1, i,
            CASE WHEN i <= %1 AND i % 100 = 0 THEN '%2' ELSE 'u' || ((i - 1) / %1) END, 'p' || (i % %1 + 1) FROM n)")
                                    .arg(QString::number(posts), user),
          "ANALYZE"};
}

void fill(int posts, PostgresServer* server) {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  loop().settle();
  RecordDatabase::shared().save(nullptr, samplePost(samplePainting(0), folder.userRecordName(), "First"));
  loop().settle();
  QSqlDatabase file = QSqlDatabase::addDatabase("QSQLITE", server ? "unused" : "filling");
  file.setDatabaseName(app().files.library + "/Records.sqlite");
  for (const QString& statement : filling(posts, folder.userRecordName())) {
    const bool ok = server ? server->sql("admin", "SET session_replication_role = replica; " + statement).ok
                           : file.open() && QSqlQuery(file).exec(statement);
    if (!ok) qFatal("The database could not be filled.");
  }
}

template <class Do>
double wallMilliseconds(Do work) {
  QElapsedTimer clock;
  clock.start();
  work();
  return double(clock.nsecsElapsed()) / 1e6;
}

double percentile(std::vector<double> values, double part) {
  std::ranges::sort(values);
  return values[size_t(part * double(values.size() - 1))];
}

void measureDepth(const QString& name, int pages) {
  std::optional query = community::getPredicateFromType(QueryType::LastPosted, {.now = Record::now()});
  auto time = [&] {
    std::vector<double> times;
    for (int i = 0; i < 21; ++i)
      times.push_back(wallMilliseconds([&] { RecordDatabase::shared().query(nullptr, *query, {}), loop().settle(); }));
    return percentile(times, 0.5);
  };
  const double first = time();
  for (int page = 1; page < pages; ++page) {
    RecordDatabase::shared().query(nullptr, *query, [&](RecordPage answer, Failure) { query = answer.next; });
    loop().settle();
  }
  report(QString("%1: page %2 against the first").arg(name).arg(pages), time() / first, 2, "× ");
}

void measureScrolling(const QString& name, Stage& stage, CommunityGrid& grid, Frames& frames) {
  constexpr double kPointsAFrame = 40;
  std::vector<double> times;
  double heldHalfway = 0;
  auto held = [] { return double(QuilloraCommunityFolder::getCommunityFolder().imageManager().bytesHeld()) / 1e6; };
  for (int frame = 0; frame < 1500; ++frame) {
    times.push_back(frames.next([&] {
      grid.setContentOffset(grid.clamped(grid.contentOffset() + QPointF(kPointsAFrame, 0)));
      stage.settle();  // every picture is there in time, and has to be painted
    }));
    if (frame == 750) heldHalfway = held();
  }
  report(name + ": 99 of 100 frames while scrolling", percentile(times, 0.99), 33);
  report(name + ": pictures held after twice the way", held(), heldHalfway + 1, "MB");
}

void measure(const QString& name, int posts, PostgresServer* server) {
  Stage stage({.scale = 2});
  if (server) stage.set("records/database", server->address("ada"));
  fill(posts, server);
  auto screen = make<CommunityScreen>(CommunityScreen::Gallery{});
  stage.root().addSubview(screen);
  Frames frames(stage);
  frames.paint();
  const std::pair<QueryType, const char*> tabs[] = {
      {QueryType::User, "My drawings"},  {QueryType::Popular, "Popular"}, {QueryType::Pro, "Pro"},
      {QueryType::Featured, "Featured"}, {QueryType::Voted, "Liked"},     {QueryType::Inspiring, "Inspiring"},
      {QueryType::LastPosted, "New"}};
  for (const auto& [type, title] : tabs) {
    const double taken = wallMilliseconds([&] {
      screen->fillGridWith(type);
      stage.settle();
      frames.paint();
    });
    if (screen->getCommunityGridView().numberOfElements() == 0) qFatal("%s is empty.", title);
    report(QString("%1: %2 is on screen after").arg(name, title), taken, 300);
  }
  measureScrolling(name, stage, screen->getCommunityGridView(), frames);
  measureDepth(name, posts / 100);
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  const int posts = argc > 1 ? std::max(2000, atoi(argv[1])) : 100'000;
  measure("file", posts, nullptr);
  PostgresServer server;
  measure("server", posts, &server);
  return missed ? 1 : 0;
}
