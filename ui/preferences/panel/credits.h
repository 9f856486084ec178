#pragma once
// Who and what the application owes thanks to: a card on a tablet, an alert on a phone.

#include <QUrl>

#include "kit/controller.h"

struct Artist {
  QString name;
  QUrl page;
};
QList<Artist> artistsFrom(const QString& table);  // lines of a name, a tab and an https address; others are skipped

class TeamViewController : public Controller {
 public:
  explicit TeamViewController(QList<Artist> artists) : artists_(std::move(artists)) {}
  void loadView() override;
  void returnPressed() override { dismiss(true); }

 private:
  double addParagraph(View& page, double y, const QString& heading, const QString& text);  // answers its bottom
  double addArtists(View& page, double y);

  const QList<Artist> artists_;
};

void credits();  // shows them, with the artists of assets/artists.tsv
