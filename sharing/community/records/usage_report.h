#pragma once
// A usage report helps whoever runs a community's server to understand a fault. Without such a server none is made.

#include <QVariantMap>

#include "services/cloud/retry.h"

namespace CloudKitAnalytics {

// Leaves out every key that isn't known to be harmless: user defaults hold e-mail addresses and account names.
QVariantMap withListedKeysOnly(const QVariantMap& report);

void shareAnalyticsReportOnCloudkit(const QVariantMap& report, const QString& appName, double appVersion,
                                    double systemVersion, Completion done);
void sendAnalyticsToCloudKit(const QVariantMap& report);  // with the names and versions that it holds

}  // namespace CloudKitAnalytics
