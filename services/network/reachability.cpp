#include "services/network/reachability.h"

#include <QNetworkInterface>

#include "services/replaceable.h"

bool Reachability::isNetworkReachable() { return currentService<Reachability>().hasNetwork(); }

bool Reachability::hasNetwork() const {
  return std::ranges::any_of(QNetworkInterface::allInterfaces(), [](const QNetworkInterface& each) {
    return each.flags().testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning) &&
           !each.flags().testFlag(QNetworkInterface::IsLoopBack) &&
           std::ranges::any_of(each.addressEntries(), [](const auto& entry) { return !entry.ip().isLinkLocal(); });
  });
}
