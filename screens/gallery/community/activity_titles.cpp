#include "screens/gallery/community/activity_titles.h"

#include "services/app.h"
#include "services/desktop/desktop.h"
#include "sharing/community/activities/activity_store.h"
#include "sharing/community/screens/community_look.h"

namespace {

constexpr qint64 kTitlesTag = code("actv");

Ref<View> makeActivityTitle(const QString& name, QRectF frame) {
  const auto& activities = QuilloraCKActivity::sharedInstance();
  const QUrl link = activities.linkOfRecord(name);
  auto title = make<Control>(frame);
  community::addLabel(
      *title, activities.localizedTitleOfRecord(name), {-10, 12, frame.width() + 20, 22},
      {.font = systemFont(16, 600), .color = Qt::white, .alignment = Qt::AlignCenter, .minimumScale = 0.7});
  StyledText author;
  author.runs = {{tr("\nby ").mid(1)}, {.text = activities.authorOfRecord(name), .underline = !link.isEmpty()}};
  community::addLabel(*title, author, {5, 34, frame.width() - 10, 20},
                      {.color = QColor(255, 255, 255, 180), .alignment = Qt::AlignCenter});
  title->setUserInteractionEnabled(!link.isEmpty());
  title->on(Control::UpInside, title.get(), "linkToActivity", [link] {
    if (!desktop().openAddress(link)) community::tell(tr("Error"), tr("The browser could not be opened."));
  });
  return title;
}

}  // namespace

void setupActivities(QuilloraGridView& grid) {
  app().defaults.set(QuilloraCKActivity::kOpenedKey, true);
  View* const old = grid.viewWithTag(kTitlesTag);
  if (old) old->removeFromSuperview();
  auto titles = make<QuilloraPassthroughView>(QRectF({}, grid.contentSize()));
  titles->setTag(kTitlesTag);
  for (int i = 0; i < grid.numberOfElements(); ++i) {
    const QRectF place = grid.elementAtIndex(i)->frame();
    titles->addSubview(makeActivityTitle(QuilloraCKActivity::activityRecordId(grid.fileAtIndex(i).key),
                                         {place.bottomLeft(), QSizeF(place.width(), 80)}));
  }
  grid.insertSubviewAtIndex(titles, 0);
  if (old) return;
  titles->setAlpha(0);
  animate({.delay = 0.25}, [&] { titles->setAlpha(1); });
}
