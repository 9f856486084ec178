#pragma once
// Rules for web addresses.

#include <QUrl>

bool isLoopback(const QUrl& address);
bool isSafeAddress(const QUrl& address);          // https, or http that doesn't leave this computer
bool isSameOrigin(const QUrl& a, const QUrl& b);  // scheme, host and port
QString addressForLog(const QUrl& address);       // without password, query and fragment, where tokens travel
