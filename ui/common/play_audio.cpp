#include "ui/common/play_audio.h"

#include "services/app.h"
#include "services/info_settings.h"

void playAudio(const char* sound, const char* extension) {
  if (QuilloraInfoSettings::shared().playAudio) app().sounds->play(sound, extension);
}
