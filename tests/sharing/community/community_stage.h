#pragma once
// Two members with a device each, on one database: a file, or a server.

#include <gtest/gtest.h>

#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>
#include <QSqlRecord>

#include "services/settings.h"
#include "sharing/community/records/cloudkit_sharing.h"
#include "tests/support/postgres_server.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/sample_posts.h"

struct Member : Object, CloudkitSharingDelegate {
  QTemporaryDir home;
  App app{{home.path()}};
  QStringList heard;  // from the poster

  void cloudkitSharingDidFail(CloudkitSharing&, const QString& message) override { heard << message; }
  void cloudkitSharingDidSucceed(CloudkitSharing&, int) override { heard << "posted"; }
  void cloudkitSharingWarning(CloudkitSharing&, const QString&) override { heard << "warning"; }
};

enum class Database { File, Server };

class CommunityStage : public testing::TestWithParam<Database> {
 protected:
  using QueryType = QuilloraCommunityQueryType;
  using Mishap = RecordDatabase::Mishap;
  QTemporaryDir shared;
  std::unique_ptr<PostgresServer> server =
      GetParam() == Database::Server ? std::make_unique<PostgresServer>() : nullptr;
  Member ada, bob, mod;
  std::optional<Scope> scope;

  void SetUp() override {
    for (auto [member, role] : {std::pair(&mod, "mod"), {&bob, "bob"}, {&ada, "ada"}}) {
      as(*member);
      ASSERT_FALSE(settings().set("records/database", server ? server->address(role) : shared.filePath("db")));
      folder();
      wait();
    }
  }
  void as(Member& member) {
    scope.reset();
    scope.emplace(member.app);
  }
  static QuilloraCommunityFolder& folder() { return QuilloraCommunityFolder::getCommunityFolder(); }
  static RecordDatabase& database() { return RecordDatabase::shared(); }
  static void wait(int seconds = 0) {
    loop().settle();
    for (int i = 0; i < 2 * seconds; ++i) {
      loop().step(0.5);
      loop().settle();
    }
  }

  // Behind the application's back, with all rights. Answers rows as psql does: "a|b\nc|d".
  QString sql(const QString& statement) {
    if (server) {
      const auto outcome = server->sql("admin", statement);
      EXPECT_TRUE(outcome.ok) << outcome.text.toStdString();
      return outcome.text;
    }
    QStringList rows;
    {
      QSqlDatabase file = QSqlDatabase::addDatabase("QSQLITE", "test");
      file.setDatabaseName(shared.filePath("db"));
      file.open();
      QSqlQuery query(file);
      EXPECT_TRUE(query.exec(statement)) << query.lastError().text().toStdString();
      while (query.next()) {
        QStringList row;
        for (int i = 0; i < query.record().count(); ++i) row << query.value(i).toString();
        rows << row.join('|');
      }
    }
    QSqlDatabase::removeDatabase("test");
    return rows.join('\n');
  }
  void letADayPass() { sql(R"(UPDATE "Images" SET created = created - 86500000)"); }

  struct Drawing {
    QString title = "Robin";
    int strokes = 100;
    bool usesPhoto = false;
    QSize size{640, 480};
    QString postedAs = {};  // none: its title
  };
  // Answers what the poster told. Each title is a drawing of its own.
  QString post(Member& member, const Drawing& drawing) {
    as(member);
    QImage image(drawing.size, QImage::Format_RGB32);
    image.fill(QColor::fromRgb(QRgb(qHash(drawing.title))));
    DrawingPackage package = sampleDrawing(image, {8, 6});
    package.properties["DocumentStrokeCounter"] = drawing.strokes;
    package.properties["QuilloraDocumentIsUsingPhotoImport"] = drawing.usesPhoto;
    const QString path = member.home.filePath(community::escaped(drawing.title) + ".qlk");
    if (writePackage(path, package, Place::MayBeTaken)) qFatal("A sample drawing could not be written");
    auto poster = make<CloudkitSharing>();
    poster->delegate = &member;
    CloudkitSharing::setFilename(path);
    poster->shareImageOnCloudkit(image, path, "ada@example.org", "Ada L.",
                                 drawing.postedAs.isEmpty() ? drawing.title : drawing.postedAs);
    wait(10);
    return std::exchange(member.heard, {}).join('|');
  }
  QString nameOf(const QString& title) {
    return sql(QString(R"(SELECT id FROM "Images" WHERE title = '%1')").arg(title));
  }

  QStringList titles(QueryType type) {
    wait(1);
    folder().queryWithType(type, &folder(), [](Failure) {});
    wait();
    QStringList titles;
    for (const Record& post : folder().currentFilterRecords()) titles << community::readable(post, "title", {});
    return titles;
  }
  Failure vote(const QString& post) {  // and back
    int answers = 0;
    Failure outcome;
    folder().sendMyVoteWithRecord(post, [&](Failure failure) { ++answers, outcome = failure; });
    wait(10);
    EXPECT_EQ(answers, 1);
    return outcome;
  }
};

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
inline void PrintTo(Database database, std::ostream* out) { *out << (database == Database::File ? "File" : "Server"); }
