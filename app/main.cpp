#include "app/application.h"
#include "services/app.h"
#include "services/language_manager.h"
#include "services/memory_pages.h"

int main(int argc, char** argv) {
  arrangeMemoryPages();
  QuilloraApplication::prepare();
  QuilloraApplication application(argc, argv);
  App record;
  Scope scope(record);
  application.describe(record.device);
  LanguageManager::setupCurrentLanguage();
  return application.run();
}
