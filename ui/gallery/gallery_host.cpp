#include "ui/gallery/gallery_host.h"

#include "services/app.h"
#include "ui/gallery/gallery_screen.h"

Delegate<GalleryHost>& galleryHost() {
  struct Place {
    Delegate<GalleryHost> host;
  };
  return app().shared<Place>().host;
}

Ref<GalleryScreen> makeGalleryScreen() { return make<QuilloraFileManagerViewController>(); }
