#pragma once
// The toolkit forgets a PNG file's colour profile when it can't use it itself.

#include <QIODevice>

QByteArray colorProfileOfPng(QIODevice& png);  // from its start, and it stands where it stood afterwards. Empty: none
