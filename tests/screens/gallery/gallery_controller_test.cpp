#include <gtest/gtest.h>

#include "screens/gallery/gallery_screen.h"
#include "tests/support/stage.h"

TEST(GalleryController, TheDevelopersPanelFollowsItsSwitch) {
  struct Host : Object, GalleryHost {
    int toggles = 0;
    void hideDebug() override { ++toggles; }
  };
  Stage stage;
  const auto host = make<Host>();
  galleryHost() = host;
  const auto gallery = make<QuilloraFileManagerViewController>();
  for (bool hides : {true, false, false, true}) gallery->hideDebugUI(hides);
  EXPECT_EQ(host->toggles, 2);
}
