#pragma once
// Reads a copy of the catalogue into the records of that copy:
//
//   <ad-manager>
//     <settings> <images-url/> <landscape-folder/> <portrait-folder/> </settings>
//     <ads> <KEY_NAME> <id/> <title/> <regular-ad/> … </KEY_NAME> … </ads>
//   </ad-manager>
//
// It comes from a server, so names, identifiers and dates that aren't what they should be are left out.

#include <QLoggingCategory>

Q_DECLARE_LOGGING_CATEGORY(adLog)

struct AdPlaces {
  QString imagesURL, landscapeFolder, portraitFolder;
};

// False, and nothing is changed, unless the whole of it is a well-formed catalogue.
[[nodiscard]] bool parseAdData(const QByteArray& xml, bool local, AdPlaces& places);
