#include "services/desktop/other_programs.h"

#include <QFile>
#include <QFileInfo>
#include <memory>

#undef signals  // GLib has a member of this name
#include <gio/gio.h>

namespace {

struct Release {
  void operator()(void* object) const { g_object_unref(object); }
  void operator()(char* text) const { g_free(text); }
};
using Program = std::unique_ptr<GAppInfo, Release>;

std::unique_ptr<char, Release> typeOf(const QByteArray& path) {
  return std::unique_ptr<char, Release>(g_content_type_guess(path, nullptr, 0, nullptr));
}

// Also by a menu entry that the user made.
bool isQuillora(GAppInfo* program) {
  return QFileInfo(QFile::decodeName(g_app_info_get_executable(program))).fileName() == "quillora";
}

}  // namespace

bool opensWithQuillora(const QString& path) {
  const Program usual(g_app_info_get_default_for_type(typeOf(QFile::encodeName(path)).get(), false));
  return usual && isQuillora(usual.get());
}

bool openWithAnother(const QString& path) {
  const QByteArray name = QFile::encodeName(path);
  const std::unique_ptr<GFile, Release> file(g_file_new_for_path(name));
  GList files{.data = file.get()};
  GList* const programs = g_app_info_get_recommended_for_type(typeOf(name).get());
  bool opened = false;
  for (GList* entry = programs; entry && !opened; entry = entry->next) {
    GAppInfo* const program = static_cast<GAppInfo*>(entry->data);
    opened = !isQuillora(program) && g_app_info_launch(program, &files, nullptr, nullptr);
  }
  g_list_free_full(programs, g_object_unref);
  return opened;
}
