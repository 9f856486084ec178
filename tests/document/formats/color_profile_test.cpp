// The colours of files, beside another program's rendering of them. It converts exactly; we may differ by two levels.

#include <lcms2.h>

#include "tests/document/formats/exchange.h"

namespace {

const QString kProfiles = "/usr/share/color/icc/ghostscript/";
const QStringList kConvert{"-intent", "Relative", "-black-point-compensation", "-profile"};
const QStringList kToSrgb = kConvert + QStringList{kProfiles + "srgb.icc"};
const QStringList kToInks =
    QStringList{"-profile", kProfiles + "srgb.icc"} + kConvert + QStringList{kProfiles + "default_cmyk.icc"};
constexpr int kTolerance = 2;

// As scanners and calibrated screens have it: the colours stand in a table.
QByteArray profileWithTable() {
  const auto wide = cmsOpenProfileFromFile(qPrintable(kProfiles + "rommrgb.icc"), "r");
  const auto lab = cmsCreateLab4Profile(nullptr);
  const auto toLab = cmsCreateTransform(wide, TYPE_RGB_16, lab, TYPE_Lab_16, INTENT_RELATIVE_COLORIMETRIC, 0);
  const auto table = cmsStageAllocCLut16bit(nullptr, 17, 3, 3, nullptr);
  const auto sample = [](const cmsUInt16Number rgb[], cmsUInt16Number color[], void* transform) -> cmsInt32Number {
    cmsDoTransform(transform, rgb, color, 1);
    return TRUE;
  };
  cmsStageSampleCLut16bit(table, sample, toLab, 0);
  const auto pipeline = cmsPipelineAlloc(nullptr, 3, 3);
  cmsPipelineInsertStage(pipeline, cmsAT_END, cmsStageAllocToneCurves(nullptr, 3, nullptr));
  cmsPipelineInsertStage(pipeline, cmsAT_END, table);
  cmsPipelineInsertStage(pipeline, cmsAT_END, cmsStageAllocToneCurves(nullptr, 3, nullptr));

  const auto profile = cmsCreateProfilePlaceholder(nullptr);
  cmsSetProfileVersion(profile, 4.3);
  cmsSetDeviceClass(profile, cmsSigInputClass);
  cmsSetColorSpace(profile, cmsSigRgbData);
  cmsSetPCS(profile, cmsSigLabData);
  cmsWriteTag(profile, cmsSigMediaWhitePointTag, cmsD50_XYZ());
  cmsWriteTag(profile, cmsSigAToB0Tag, pipeline);
  cmsUInt32Number length = 0;
  cmsSaveProfileToMem(profile, nullptr, &length);
  QByteArray bytes(length, 0);
  cmsSaveProfileToMem(profile, bytes.data(), &length);
  cmsPipelineFree(pipeline);
  cmsDeleteTransform(toLab);
  for (const auto opened : {wide, lab, profile}) cmsCloseProfile(opened);
  return bytes;
}

struct ColorProfiles : Exchange {
  // Dark, vivid and soft colours.
  ColorProfiles() {
    run("convert", {"-size",
                    "64x48",
                    "gradient:#f00000-#1030f0",
                    "(",
                    "-size",
                    "48x64",
                    "gradient:white-#101010",
                    "-rotate",
                    "90",
                    ")",
                    "-compose",
                    "multiply",
                    "-composite",
                    "-fill",
                    "#18c040",
                    "-draw",
                    "rectangle 24,2 40,12",
                    "-depth",
                    "16",
                    at("opaque.png")});
    run("convert", {at("opaque.png"), "(", "-size", "64x48", "radial-gradient:white-black", ")", "-alpha", "off",
                    "-compose", "CopyOpacity", "-composite", at("soft.png")});
    Files::writeWhole(at("table.icc"), profileWithTable());
  }
  QImage judged(const QString& file) {
    run("convert", QStringList{file, "-auto-orient", "+repage"} + kToSrgb +
                       QStringList{"-background", "white", "-alpha", "remove", "-depth", "8", at("judged.png")});
    return QImage(at("judged.png"));
  }
};

TEST_F(ColorProfiles, OfEveryKindCount) {
  const QString wide = kProfiles + "rommrgb.icc", linear = kProfiles + "scrgb.icc", grey = kProfiles + "sgray.icc",
                table = at("table.icc");
  const struct {
    const char *name, *picture;
    QStringList options;
  } cases[] = {{"table.jpg", "opaque.png", {"-profile", table, "-quality", "100"}},
               {"table.png", "soft.png", {"-profile", table, "-depth", "8"}},
               {"table.psd", "opaque.png", {"-profile", table, "-depth", "8"}},
               {"wide.tiff", "soft.png", {"-profile", wide, "-depth", "8"}},
               {"wide-16.tiff", "soft.png", {"-profile", wide}},
               {"wide-palette.png", "opaque.png", {"-profile", wide, "-colors", "64", "-define", "png:color-type=3"}},
               {"linear.png", "opaque.png", {"-profile", linear}},
               {"linear.psd", "soft.png", {"-profile", linear}},
               {"linear-apart.tiff", "soft.png", {"-profile", linear, "-interlace", "plane"}},
               {"grey.jpg", "opaque.png", {"-colorspace", "Gray", "-profile", grey, "-quality", "100"}},
               {"grey.tiff", "soft.png", {"-colorspace", "Gray", "-profile", grey}},
               {"tiles.tiff", "soft.png", {"-colorspace", "Gray", "-define", "tiff:tile-geometry=32x32"}},
               {"grey.psd", "soft.png", {"-colorspace", "Gray", "-profile", grey, "-depth", "8"}},
               {"grey-16.psd", "soft.png", {"-colorspace", "Gray", "-profile", grey}},
               {"inks.jpg", "opaque.png", kToInks + QStringList{"-quality", "100"}},
               {"inks.tiff", "soft.png", kToInks},
               {"inks.psd", "soft.png", kToInks + QStringList{"-depth", "8"}},
               {"gamma-alone.png", "opaque.png", {"-strip", "-define", "png:include-chunk=gAMA"}}};
  for (const auto& [name, picture, options] : cases) {
    SCOPED_TRACE(name);
    run("convert", QStringList{at(picture)} + options + QStringList{at(name)});
    const bool hasLayers = QString(name).endsWith(".psd");  // the other program reads its own merged picture wrongly
    EXPECT_LE(difference(shown(imported(at(name))), judged(at(name) + (hasLayers ? "[1]" : ""))), kTolerance);
  }
}

TEST_F(ColorProfiles, StayWithAPictureThatIsTurned) {
  const QString wide = kProfiles + "a98.icc";
  run("convert", {at("opaque.png"), "-profile", wide, "-quality", "100", at("wide.jpg")});
  run("convert", QStringList{at("opaque.png")} + kToInks + QStringList{"-quality", "100", at("inks.jpg")});
  run("convert", {at("opaque.png"), "-profile", wide, "-depth", "8", at("wide.tiff")});
  run("convert", QStringList{at("opaque.png")} + kToInks + QStringList{at("inks.tiff")});
  for (const char* name : {"wide.jpg", "inks.jpg", "wide.tiff", "inks.tiff"})
    for (char orientation = 1; orientation <= 8; ++orientation) {
      SCOPED_TRACE(name + std::to_string(orientation));
      QByteArray file = readPackageEntry(at(name));
      if (QString(name).endsWith(".jpg")) {
        const QByteArray exif = QByteArray::fromHex("ffe1002245786966000049492a000800000001001201030001000000");
        file.insert(2, exif + orientation + QByteArray(7, 0));
      } else {
        const QByteArray tag = QByteArray::fromHex("1201030001000000");
        ASSERT_EQ(file.count(tag), 1);
        file[file.indexOf(tag) + tag.size()] = orientation;
      }
      const QString turned = at("turned." + QFileInfo(name).suffix());
      Files::writeWhole(turned, file);
      EXPECT_LE(difference(shown(imported(turned)), judged(turned)), kTolerance);
    }
}

}  // namespace
