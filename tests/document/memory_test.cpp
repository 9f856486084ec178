// Drawings that are large for the computer's memory. A small one stands for them: the memory is imagined.

#include "document/package/memory.h"

#include "document/drawing/quillora_document.h"
#include "tests/document/store_fixture.h"

TEST(Memory, ATooLargeDrawingOpensOnceTheUserWasAsked) {
  StoreFixture s;
  s.drawing(1);
  const Bytes painted = s.layerPixels(1);
  const QSize canvas = s.host->size.toSize();
  const auto needs = [&](qint64 bytesOfPixel) { return bytesOfPixel * canvas.width() * canvas.height() * 4 / 3 + 8; };
  const auto opens = [&](qint64 memory) {
    EXPECT_TRUE(s.startNew());
    s.host->told.clear();
    const ImaginedMemory imagined(memory);
    const bool opened = s.open(0);
    EXPECT_EQ(s.host->told.size(), opened ? 0 : 1) << s.host->told.join(' ').toStdString();
    EXPECT_TRUE(!opened || *s.layerPixels(1) == *painted);
    return opened;
  };
  EXPECT_TRUE(opens(needs(20 + 2 * 4))) << "as pictures and in the engine at once it wouldn't fit";
  EXPECT_FALSE(opens(needs(20 + 2 * 4 - 1)));
  s.store->letNextBeTooLarge();
  EXPECT_TRUE(opens(needs(1)));
  EXPECT_FALSE(opens(needs(1))) << "the answer was for one drawing";
}
