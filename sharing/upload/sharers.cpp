#include "sharing/upload/sharers.h"

#include "services/app.h"

void Sharers::resetKeychain() {
  for (QuilloraSharing* sharer :
       std::initializer_list<QuilloraSharing*>{&tumblr, &flickr, &behance, &cloudkit, &twitter, &facebook})
    sharer->logout();
}

Sharers& sharers() { return app().shared<Sharers>(); }
