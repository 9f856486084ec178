#include "ui/gallery/feedback.h"

#include "kit/alert.h"
#include "services/app.h"
#include "services/info_settings.h"

void playAudio(const char* sound, const char* extension) {
  if (QuilloraInfoSettings::shared().playAudio) app().sounds->play(sound, extension);
}

void say(const QString& title, const QString& text) {
  auto alert = make<Alert>(title, text);
  alert->button(tr("OK"));
  alert->show();
}
