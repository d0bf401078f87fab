#include "engine/draw/texture.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

// Otherwise, letters that were added while no text was on the screen would be missing.
TEST(Textures, AreSentWholeToWhoHasMissedManyChanges) {
  Texture letters(1, 100, PixelFormat::Alpha);
  const uint32_t sentVersion = letters.version();
  letters.markChanged(5, 6);
  int firstRow = 0, endRow = 0;
  letters.changedSince(sentVersion, firstRow, endRow);
  EXPECT_LE(firstRow, 5);
  EXPECT_GE(endRow, 6);
  for (int i = 0; i < 100; ++i) letters.markChanged(50, 51);
  letters.changedSince(sentVersion, firstRow, endRow);
  EXPECT_LE(firstRow, 5);
}

}  // namespace
}  // namespace engine
