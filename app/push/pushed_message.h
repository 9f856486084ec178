#pragma once
// A message from the maker, as a card with its links.

#include <QVariantMap>

// The text, or its "body"; empty if the payload has neither.
QString textOfPayload(const QVariantMap& payload);

// Words that begin with "http://", "https://", "www." or one of `linkHosts` become links; nothing else is markup.
QString HTMLWithTitle(const QString& title, const QString& text, const QStringList& linkHosts = {});

void showAlertViewWithTitle(const QString& title, const QString& message);
