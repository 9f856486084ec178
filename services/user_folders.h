#pragma once
// Where the real program keeps the user's things. Each form of the application has folders of its own, because each
// tidies them by its own rules.

#include <QString>

void setUserFolderName(const QString& name);  // before the app is made; "quillora" until then
QString userDataFolder();
QString userCacheFolder();
