#pragma once
// Property lists, XML or binary. Bool, integer and real stay apart; damaged data gives an invalid value.

#include <QByteArray>
#include <QVariant>

QVariant readPlist(const QByteArray& data);
QByteArray writePlist(const QVariant& value, bool binary = false);
QVariant readPlistFile(const QString& path);
