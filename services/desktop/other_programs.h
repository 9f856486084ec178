#pragma once
// The desktop's list of programs, when the user's usual one for a file is Quillora itself.

class QString;

bool opensWithQuillora(const QString& path);
[[nodiscard]] bool openWithAnother(const QString& path);  // false: there is none for this kind
