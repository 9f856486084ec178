#pragma once
// The user's private record lists the devices that use the cloud, so that one which has lost its preferences finds
// its drawings again without being asked.

// At the start; nothing while signed out. If this device is listed, the cloud is on. Nothing is moved.
void checkCloudAccount();
// Puts this device on the list, or takes it off. A failure is only logged.
void setRemoteCloudSync(bool listed);
