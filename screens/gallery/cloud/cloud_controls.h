#pragma once
// The cloud in the gallery: the mark on a cover, what a tap on it offers, and the wait for a drawing.

#include "document/store/store_covers.h"

class QuilloraFileManager;

const char* cloudMarkOf(FolderCover::Cloud state);  // an icon's name
QString sharingTitle(bool shared);

// Sharing with the other devices, beside the button. While the cloud is off it offers to switch that on.
void showICloudPopUpForFolderAtIndex(QuilloraFileManager& store, int folder, View& button);

// An alert until the drawing has arrived from the other device. `done` runs once; false: cancelled, or it is gone.
void launchUbiquitousDownload(const QString& package, Done done);
