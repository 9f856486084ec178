#pragma once
// Random tests: "100,50" in the environment variable tries 50 other ways, from number 100 on.

#include <QByteArray>
#include <QList>
#include <vector>

inline std::vector<int> trials(const char* variable, int usual) {
  const QList<QByteArray> asked = qgetenv(variable).split(',');
  const int first = asked[0].toInt(), count = asked.size() > 1 ? asked[1].toInt() : usual;
  std::vector<int> numbers;
  for (int i = 0; i < count; ++i) numbers.push_back(first + i);
  return numbers;
}
