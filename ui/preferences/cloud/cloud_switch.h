#pragma once
// What the user goes through when drawings move between this device and the cloud: questions, progress, failures.

#include "document/cloud/cloud_folders.h"

// For a switch that shows cloudDrive().isICloudSyncOn(). Asks for the cloud's folder if none is set, asks whether the
// user means it, and moves the folders. `done` runs once, with what the switch should show then.
void setCloudStorage(bool on, std::function<void(bool isOn)> done = {});

// One folder of the store. False: nothing was started.
bool setFolderInCloud(const QString& folder, bool inCloud,
                      CloudFolders::Audience audience = CloudFolders::Audience::AsChosen);
