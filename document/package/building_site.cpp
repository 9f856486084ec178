#include "document/package/building_site.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QDir>
#include <QUuid>
#include <tuple>

#include "services/app.h"

namespace {

const char* const kEnding = ".building";

// One disk that is mounted twice counts as two, for renaming.
auto diskOf(const QString& path) {
  struct statx facts {};
  ::statx(AT_FDCWD, QFile::encodeName(path).constData(), 0, STATX_MNT_ID, &facts);
  return std::tuple(facts.stx_dev_major, facts.stx_dev_minor, facts.stx_mnt_id);
}

}  // namespace

QString makeBuildingSite(const QString& folder) {
  if (diskOf(folder) == diskOf(app().files.temporary)) return app().files.scratch();
  const QString site = folder + "/." + QUuid::createUuid().toString(QUuid::Id128) + kEnding;
  return QDir().mkdir(site) ? site : QString();
}

void removeBuildingSites(const QString& folder) {
  for (const QString& name : QDir(folder).entryList({QString(".*") + kEnding}, QDir::Dirs | QDir::Hidden))
    app().files.remove(folder + '/' + name);
}
