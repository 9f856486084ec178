#include "sharing/sheet/activities.h"

#include "document/formats/pdf.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "sharing/sheet/choice_menu.h"
#include "sharing/sheet/destinations.h"

namespace {

using Finish = QuilloraActivity::Finish;

auto sendingTo(Destination destination, Finish finish) {
  return [=](std::optional<Exported> exported) {
    if (!exported) return finish(false);
    destination(*exported, [finish, all = exported->isComplete](bool completed) { finish(completed && all); });
  };
}

auto exporting(ExportFormat format, Destination destination = shareFileAtURL) {
  return [=](const Share& share, Finish finish) {
    const bool asksWhere = destination == shareFileAtURL;
    exportShare(share, format, sendingTo(destination, finish), asksWhere ? Waiting::beforeQuestion() : Waiting());
  };
}

QuilloraActivity ofFolder(QuilloraActivity activity, ExportFormat format) {
  activity.type.prepend("folder");
  activity.performActivity = exporting(format);
  return activity;
}

void copy(const Share& share, Finish finish) {
  const auto copied = [finish](bool worked) {
    if (worked) showDone("overlay.Copy", tr("Copied"));
    finish(worked);
  };
  if (share.drawings.size() == 1)
    return withFlatPicture(share, [copied](const QImage& picture) {
      if (!picture.isNull()) desktop().copyImage(picture);
      copied(!picture.isNull());
    });
  exportShare(share, kFlatPng, [copied](const std::optional<Exported>& exported) {
    if (exported) {
      exported->lend();
      desktop().copyFiles(exported->files);
    }
    copied(exported.has_value());
  });
}

void savePhotos(const Share& share, Finish finish) {
  const Waiting waiting(savingToPhotosTitle(std::ssize(share.drawings)), tr("Please wait until export is done."));
  exportShare(share, kFlatPng, sendingTo(writeToPhotos, finish), waiting);
}

void savePdf(const Share& share, Finish finish) {
  exportShare(share, kFlatPng, sendingTo(shareFileAtURL, finish), Waiting::beforeQuestion(), [](Exported& exported) {
    if (exported.files.contains(exported.path)) exported.path.chop(qstrlen(kFlatPng.ending));
    exported.path += ".pdf";
    return writePdf(std::exchange(exported.files, {exported.path}), exported.path);
  });
}

void saveTransparent(const Share& share, Finish finish) {
  const auto to = [=](Destination destination) {
    return [=] { exporting(kTransparentPng, destination)(share, finish); };
  };
  if (!share.drawings[0].isOnCanvas) return to(shareFileAtURL)();
  showChoiceMenu(
      {{tr("Files"), to(shareFileAtURL)}, {tr("Photos"), to(writeToPhotos)}}, share.sourceFrame,
      [finish] { finish(false); }, tr("Transparent background"));
}

void openIn(const Share& share, Finish finish) {
  const auto as = [=](ExportFormat format) { return [=] { exporting(format, openInOtherProgram)(share, finish); }; };
  showChoiceMenu(
      {{tr("PSD (multilayers)"), as(kPsd)}, {tr("PNG (flatten)"), as(kFlatPng)}}, share.sourceFrame,
      [finish] { finish(false); }, tr("Open in..."));
}

void askToDelete(const Share& share, Finish finish) {
  if (!share.deleteImage) return finish(false);
  const auto question = make<QuilloraAlertView>(tr("Delete this drawing?"),
                                                app().device.isPhone() ? tr("This can't be undone.") : QString());
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton, [finish] { finish(false); });
  question->button(tr("Delete"), QuilloraAlertView::Destructive, [finish, deleteImage = share.deleteImage] {
    deleteImage();
    finish(true);
  });
  question->show();
}

}  // namespace

QuilloraActivity CopyActivity(const Share& share) {
  return {"copy", "overlay.Copy", tr("Copy"), copy, share.kind != Share::Kind::Selection || share.drawings.size() < 2};
}

QuilloraActivity MailActivity() {
  return {"mail", "quillora.iphone.export.badge.mail", tr("Mail"), exporting(kFlatPng, attachToMail)};
}

QuilloraActivity SaveToFileActivity() { return {"file", "fm.bt.folder", tr("Save to file"), exporting(kFlatPng)}; }

QuilloraActivity QuilloraFolderPhotosActivity(const Share& share) {
  return {"folderphotos", "Images", savingToPhotosTitle(std::ssize(share.drawings)), savePhotos};
}

QuilloraActivity QuilloraPSDActivity() { return {"psd", "PSD", tr("Photoshop"), exporting(kPsd)}; }

QuilloraActivity QuilloraTransparencyActivity() {
  return {"transparency", "Transparency", tr("Transparent background"), saveTransparent};
}

QuilloraActivity QuilloraQLKActivity() { return {"qlk", "QLK", tr("Quillora file format"), exporting(kPackage)}; }
QuilloraActivity QuilloraOpenInActivity() { return {"openin", "Open", tr("Open in..."), openIn}; }

QuilloraActivity QuilloraTrashActivity(const Share& share) {
  return {"trash", "Trash", tr("Delete"), askToDelete, bool(share.deleteImage)};
}

QuilloraActivity QuilloraFolderPDFActivity() { return {"folderpdf", "PDF", tr("Save PDF"), savePdf}; }
QuilloraActivity QuilloraFolderPSDActivity() { return ofFolder(QuilloraPSDActivity(), kPsd); }
QuilloraActivity QuilloraFolderTransparencyActivity() {
  return ofFolder(QuilloraTransparencyActivity(), kTransparentPng);
}
QuilloraActivity QuilloraFolderQLKActivity() { return ofFolder(QuilloraQLKActivity(), kPackage); }

QuilloraActivity QuilloraFolderOpenInActivity() {
  return {"folderopenin", "Open", tr("Open in..."), exporting(kFlatPng, openInOtherProgram)};
}

QuilloraActivity QuilloraCloudActivity() { return {"cloud", "Cloud", tr("Save to Cloud"), exporting(kFlatPng)}; }
QuilloraActivity QuilloraLayersActivity() {
  return {"layers", "Layers", tr("Multi Layers PNG"), exporting(kLayerFiles)};
}
