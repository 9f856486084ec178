#include "screens/gallery/community/open_community.h"

#include "screens/gallery/folders/cover_view.h"
#include "sharing/community/records/community_folder.h"

OpenCommunity::OpenCommunity(const OpenFolderContext& context)
    : screen_(make<CommunityScreen>(
          CommunityScreen::Gallery{.store = context.store,
                                   .closeFolder = [gallery = context.delegate] { gallery->openFolderWantsToClose(); },
                                   .leave = [gallery = context.delegate] { gallery->openFolderDidOpenDrawing(); }})) {
  screen_->openCommunityFolder();
}

// The cover shows the first featured drawing, and becomes it. From other listings it shrinks away.
OpenFolder::CoverPlace OpenCommunity::coverPlace(QSizeF gallery) const {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  if (folder.getLastQueryType() != QuilloraCommunityQueryType::Featured || folder.featuredCount() == 0)
    return {.center = QRectF({}, gallery).center(), .scale = 0.01, .alpha = 0};
  const QRectF first = screen_->getCommunityGridView().firstPlaceAmong(folder.featuredCount());
  return {.center = first.center(), .scale = first.height() / CoverView::kSize.height(), .alpha = 0};
}
