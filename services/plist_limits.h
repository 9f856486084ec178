#pragma once
// The library that reads property lists walks them by recursion, and copies an object for each of its uses. So a few
// hundred bytes can overflow the stack or fill the memory: such data must not reach it.

#include <QByteArray>

inline constexpr int kDeepestPlist = 200;  // nested containers

bool isPlistWithinLimits(const QByteArray& data);
