#include <gtest/gtest.h>

#include <QApplication>
#include <QFileDialog>
#include <QPointer>
#include <QWindow>

#include "services/desktop/photo_library.h"
#include "services/desktop/system_desktop.h"
#include "services/language_manager.h"
#include "tests/support/loopback_server.h"
#include "tests/support/recorded_desktop.h"
#include "tests/support/stage.h"

namespace {

QByteArray contentsOf(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

TEST(Desktop, OpensOnlyPagesAndMail) {
  Stage stage;
  for (const char* address : {"https://example.org", "http://example.org/a?b", "mailto:a@example.org"})
    EXPECT_TRUE(desktop().openAddress(QUrl(address))) << address;
  for (const char* address : {"file:///bin/sh", "/bin/sh", "smb://host/x", "javascript:x", "https:", ""})
    EXPECT_FALSE(desktop().openAddress(QUrl(address))) << address;
  EXPECT_EQ(stage.desktop().opened.size(), 3);
}

TEST(PhotoLibrary, NeverReplacesAPictureNorLeavesItsFolder) {
  Stage stage;
  QStringList paths;
  const auto save = [&](const QString& album, const QString& name, const QByteArray& data) {
    saveToAlbum(album, name, data, [&](auto error, const QString& path) { paths.append(error ? "failed" : path); });
    stage.settle();
    return paths.last();
  };
  const QString library = photoLibraryFolder();
  EXPECT_EQ(save("Album", "a.png", "1"), library + "/Album/a.png");
  EXPECT_EQ(save("Album", "a.png", "2"), library + "/Album/a 2.png");
  EXPECT_EQ(contentsOf(paths[0]) + contentsOf(paths[1]), "12");
  const QString hostile = save("../..", "../b.png", "3");
  EXPECT_TRUE(hostile == "failed" || QDir::cleanPath(hostile).startsWith(library + "/"));

  stage.set("photos/folder", paths[0]);  // a file, where a folder should be
  EXPECT_EQ(save("Album", "a.png", "4"), "failed");
}

TEST(SystemDesktop, ADialogAnswersOnceAndTakesAPackageForAFile) {
  Stage stage;
  SystemDesktop system;
  QStringList answers;
  const auto ask = [&] {
    system.choose({.takesPackages = true}, [&](const QString& path) { answers.append(path); });
    return qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
  };
  QFileDialog* dialog = ask();
  ASSERT_TRUE(dialog);
  dialog->directoryEntered("/plain");
  dialog->directoryEntered("/plain/a.quillora");
  dialog = ask();
  ASSERT_TRUE(dialog);
  const QPointer<QFileDialog> last = dialog;
  dialog->reject();
  stage.settle();
  EXPECT_EQ(answers, (QStringList{"/plain/a.quillora", ""}));
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  EXPECT_FALSE(last) << "its list of matching files would come up alone";
}

TEST(SystemDesktop, ADialogBelongsToTheWindowThatIsShownAlsoWithoutTheFocus) {
  Stage stage;
  QWindow hidden, window;
  window.setVisible(true);
  ASSERT_FALSE(window.isActive());
  SystemDesktop system;
  system.choose({}, [](const QString&) {});
  EXPECT_EQ(QApplication::activeModalWidget()->windowHandle()->transientParent(), &window);
}

TEST(SystemDesktop, APickedDrawingOpensAndAFolderIsEntered) {
  Stage stage;
  const QString folder = app().files.scratch();
  for (const char* name : {"/Hill.qlk/QuickLook", "/Backup"}) ASSERT_TRUE(QDir().mkpath(folder + name));
  for (const auto& [typed, chosen] : {std::pair("/Hill.qlk", "/Hill.qlk"), {"/Backup", ""}}) {
    SystemDesktop system;
    QString answer;
    system.choose({.takesPackages = true}, [&](const QString& path) { answer = path; });
    auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    dialog->selectFile(folder + typed);
    QMetaObject::invokeMethod(dialog, "accept");
    const bool isOpen = dialog->isVisible();
    EXPECT_EQ(isOpen, !*chosen) << typed;
    if (isOpen) dialog->reject();
    stage.settle();
    EXPECT_EQ(answer, *chosen ? folder + chosen : QString());
  }
}

TEST(SystemDesktop, WhatIsSavedAgainDoesNotLandInTheEarlierOne) {
  Stage stage;
  const QString folder = app().files.scratch(), other = app().files.scratch();
  for (const char* name : {"/a.qlk", "/Trip 3.5"}) ASSERT_TRUE(QDir().mkpath(folder + name));
  ASSERT_TRUE(Files::writeWhole(folder + "/a.png", "1") && Files::writeWhole(other + "/a.png", "1"));
  ASSERT_TRUE(Files::writeWhole(other + "/a 2.png", "1"));
  app().defaults.set("LastSaveFolder", folder);
  SystemDesktop system;
  QString answer;
  const auto save = [&](const char* name, const QString& typed, const QString& entered = {}) {
    system.choosePlaceToSave(name, [&](const QString& place) { answer = place; });
    auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!entered.isEmpty()) dialog->setDirectory(entered), dialog->directoryEntered(entered);
    if (!typed.isEmpty()) dialog->selectFile(typed);
    QMetaObject::invokeMethod(dialog, "accept");
    const bool isOpen = dialog->isVisible();
    if (isOpen) dialog->reject();
    stage.settle();
    return isOpen ? QString("still open") : answer;
  };
  EXPECT_EQ(save("a.qlk", {}), folder + "/a 2.qlk");
  EXPECT_EQ(save("a.qlk", "a.qlk"), folder + "/a.qlk") << "the dialog would enter it";
  EXPECT_EQ(save("Trip 3.5", {}), folder + "/Trip 3.5 2");
  EXPECT_EQ(save("b.png", "Trip 3.5"), "still open") << "a folder for files is entered";
  EXPECT_EQ(save("b.qlk", {}, folder + "/a.qlk"), folder + "/b.qlk") << "nothing lands in a package";
  EXPECT_EQ(save("a.png", {}, folder + "/a.qlk"), folder + "/a 2.png") << "nobody agreed to replace that one";
  for (const QString ending : {".png", ".qlk"})
    EXPECT_EQ(save(("b" + ending).toUtf8(), "Hill 27.12"), folder + "/Hill 27.12" + ending) << "a date is no ending";
  for (const char* const name : {R"(My "best" 50%.png)", R"("Hill".qlk)"})
    EXPECT_EQ(save(name, {}), folder + '/' + name);
  ASSERT_TRUE(Files::writeWhole(folder + R"(/The "best".png)", "1"));
  EXPECT_EQ(save("b.png", R"(The "best".png)"), folder + R"(/The "best" 2.png)");
  EXPECT_EQ(save("a.png", {}, other), other + "/a 3.png");
  EXPECT_EQ(save("b.png", {}), other + "/b.png") << "it begins where the last one ended";
}

TEST(SystemDesktop, ADialogOffersTheKindsOfFile) {
  const struct {
    const char* file;
    QStringList filters, places;  // of each kind
  } cases[] = {{"Hill.png", {"Images PNG (*.png)", "Documents PDF (*.pdf)"}, {"Hill.png", "Hill.pdf"}},
               {"Hill", {"Tous les fichiers (*)"}, {"Hill"}}};
  for (const auto& c : cases)
    for (int kind = 0; kind < c.filters.size(); ++kind) {
      Stage stage;
      LanguageManager::saveLanguageByIndex(2);
      SystemDesktop system;
      QString answer;
      system.choosePlaceToSave(c.file, [&](const QString& place) { answer = place; });
      auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
      ASSERT_TRUE(dialog);
      EXPECT_EQ(dialog->nameFilters(), c.filters);
      dialog->selectNameFilter(c.filters[kind]);
      QMetaObject::invokeMethod(dialog, "accept");
      stage.settle();
      EXPECT_EQ(QFileInfo(answer).fileName(), c.places[kind]);
    }
}

TEST(SystemDesktop, KnowsTheSchemesThatInstalledProgramsAnswerTo) {
  Stage stage;
  const QString data = app().files.scratch();
  ASSERT_TRUE(QDir().mkpath(data + "/applications"));
  ASSERT_TRUE(Files::writeWhole(data + "/applications/mimeinfo.cache",
                                "[MIME Cache]\nx-scheme-handler/petshop=pets.desktop;\n"));
  const QByteArray before = qgetenv("XDG_DATA_HOME");
  const auto restore =
      qScopeGuard([&] { before.isNull() ? qunsetenv("XDG_DATA_HOME") : qputenv("XDG_DATA_HOME", before); });
  qputenv("XDG_DATA_HOME", data.toUtf8());
  EXPECT_TRUE(SystemDesktop().canOpenScheme("petshop"));
  EXPECT_FALSE(SystemDesktop().canOpenScheme("pet"));
}

TEST(SystemDesktop, AFileOpensInAnotherProgramThanOurs) {
  Stage stage;
  const QString data = app().files.scratch();
  const auto write = [&](const QString& name, const QByteArray& text) {
    ASSERT_TRUE(QDir().mkpath(QFileInfo(data + name).path()) && Files::writeWhole(data + name, text));
    QFile::setPermissions(data + name, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  };
  for (const char* program : {"quillora", "painter"}) {
    write(QString("/%1").arg(program), R"(#!/bin/sh
printf '%s' "$1" > "$0.got")");
    write(QString("/applications/%1.desktop").arg(program),
          QString("[Desktop Entry]\nType=Application\nName=x\nExec=%1/%2 %f\n").arg(data, program).toUtf8());
  }
  write("/mime/globs2", "50:image/x-both:*.both\n50:image/x-ours:*.ours\n");
  write("/applications/mimeinfo.cache",
        "[MIME Cache]\nimage/x-both=quillora.desktop;painter.desktop;\nimage/x-ours=quillora.desktop;\n");

  std::vector<std::pair<const char*, QByteArray>> before;
  for (const char* folder : {"XDG_DATA_HOME", "XDG_DATA_DIRS", "XDG_CONFIG_HOME", "XDG_CONFIG_DIRS"}) {
    before.emplace_back(folder, qgetenv(folder));
    qputenv(folder, data.toUtf8());
  }
  const auto restore = qScopeGuard([&] {
    for (const auto& [name, value] : before) value.isNull() ? qunsetenv(name) : qputenv(name, value);
  });
  EXPECT_TRUE(SystemDesktop().openFile("/a b.both"));
  EXPECT_TRUE(awaitOutside([&] { return contentsOf(data + "/painter.got") == "/a b.both"; }));
  EXPECT_FALSE(SystemDesktop().openFile("/a.ours"));
  EXPECT_FALSE(QFile::exists(data + "/quillora.got"));
}

TEST(SystemDesktop, MailGoesToTheMailProgramOrSaysThatThereIsNone) {
  Stage stage;
  const QString bin = app().files.scratch();
  const auto program = [&](const QString& name, const QByteArray& script) {
    ASSERT_TRUE(Files::writeWhole(bin + "/" + name, "#!/bin/sh\n" + script));
    QFile::setPermissions(bin + "/" + name, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  };
  const QByteArray path = qgetenv("PATH");
  const auto restore = qScopeGuard([&] { qputenv("PATH", path); });
  qputenv("PATH", bin.toUtf8());
  program("xdg-email", R"(printf '%s|' "$@" > "$0.got")");

  for (const bool hasProgram : {false, true}) {
    program("xdg-mime", hasProgram ? "echo mail.desktop" : "");
    std::optional<bool> handedOver;
    SystemDesktop().composeMail({"--x", "$(s)", "b", {"/a b.png"}}, [&](auto error) { handedOver = !error; });
    stage.settle();
    EXPECT_EQ(handedOver, hasProgram);
  }
  ASSERT_TRUE(awaitOutside([&] { return !contentsOf(bin + "/xdg-email.got").isEmpty(); }));
  EXPECT_EQ(contentsOf(bin + "/xdg-email.got"), "--utf8|--subject|$(s)|--body|b|--attach|/a b.png|mailto:--x|");
}

}  // namespace
