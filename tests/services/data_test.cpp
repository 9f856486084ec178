#include <gtest/gtest.h>

#include "services/data/collections.h"
#include "services/data/compression.h"
#include "services/data/encodings.h"

namespace {

const std::optional<QByteArray> kNothing;
QByteArray hex(const char* digits) { return QByteArray::fromHex(digits); }

TEST(Encodings, DecodersTakeOnlyWhatIsValid) {
  const std::pair<const char*, std::optional<QByteArray>> base64[] = {
      {"YWJj", "abc"}, {"Y W\nJ=j", "abc"}, {"AA", hex("00")}, {"", ""}, {"YWJj!", {}}, {"Y", {}}, {"YWé=", {}}};
  for (const auto& [text, data] : base64) EXPECT_EQ(dataWithBase64EncodedString(text), data) << text;
  const std::pair<const char*, std::optional<QByteArray>> base32[] = {
      {"74", hex("ff")}, {"mzxw6ytboi", "foobar"}, {"75", {}}, {"A", {}}, {"AAA", {}}, {"AAAAAA", {}}, {"74==", {}}};
  for (const auto& [text, data] : base32) EXPECT_EQ(dataWithBase32String(text), data) << text;
  EXPECT_EQ(base32String("foobar"), "MZXW6YTBOI");
}

TEST(Encodings, FramesHoldNoZeroButTheirLast) {
  const QByteArray ones(254, 1);
  const std::pair<QByteArray, QByteArray> cases[] = {{hex("11220033"), hex("031122023300")},
                                                     {hex("00"), hex("010100")},
                                                     {ones, hex("ff") + ones + hex("0100")},
                                                     {ones + hex("0005"), hex("ff") + ones + hex("01020500")}};
  for (const auto& [data, frame] : cases) {
    EXPECT_EQ(encodeCOBS(data), frame);
    EXPECT_EQ(decodeCOBS(frame), data + hex("0000"));
  }
  EXPECT_EQ(decodeCOBS(hex("0911")), hex("1100")) << "a block that claims too much";
  EXPECT_EQ(rangeOfNullTerminatedBytesFrom(hex("6162006364"), 0), (ByteRange{0, 2}));
  EXPECT_FALSE(rangeOfNullTerminatedBytesFrom(hex("6162006364"), 3));
}

TEST(Compression, GivesBackAllOrNothing) {
  QByteArray data;
  for (int i = 0; i < 30000; ++i) data += QByteArray::number(i * 7919 % 100003);
  const QByteArray zlib = *zlibDeflate(data), gzip = *gzipDeflate(data);
  EXPECT_EQ(qUncompress(hex("00000000") + zlib), data);
  EXPECT_TRUE(gzip.startsWith(hex("1f8b")));
  EXPECT_EQ(gzipInflate(gzip), data);
  EXPECT_EQ(gzipInflate(zlib), data);
  EXPECT_EQ(zlibInflate(gzip), kNothing);
  EXPECT_EQ(zlibInflate(zlib.chopped(1)), kNothing);
  EXPECT_EQ(zlibInflate(zlib, data.size() - 1), kNothing);
  EXPECT_EQ(crc32("123456789"), 0xCBF43926u);
}

TEST(Collections, OnlyCompactMapsDropWhatIsNone) {
  const QVariantMap numbers{{"a", 1}, {"b", 2}};
  const auto ifEven = [](const QVariant& value) { return value.toInt() % 2 ? QVariant() : value; };
  const auto withKey = [&](const QString&, const QVariant& value) { return ifEven(value); };
  EXPECT_EQ(map(numbers, withKey), (QVariantList{QVariant(), 2}));
  EXPECT_EQ(compactMap(numbers, withKey), QVariantList{2});
  EXPECT_EQ(compactMapValues(numbers, ifEven), (QVariantMap{{"b", 2}}));
}

}  // namespace
