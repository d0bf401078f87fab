#include "game/forms/abex_info_blob.h"

#include <gtest/gtest.h>

#include "base/error/error.h"

namespace game {
namespace {

using Map = base::OrderedMap<int64_t, AbexInfoBlob::Hashes>;

TEST(AbexInfoBlob, ReadsBothFormsAndWritesTheNewOne) {
  AbexInfoBlob blob;
  blob.Deserialize(5, "a;;b;");
  EXPECT_TRUE(blob.PerformedFormatUpdate);
  EXPECT_EQ(blob.DeviceIdToActiveVariantHashMap, (Map{{5, {"a", "b"}}}));
  AbexInfoBlob again;
  again.Deserialize(7, blob.Serialize());
  EXPECT_FALSE(again.PerformedFormatUpdate);
  EXPECT_EQ(again.DeviceIdToActiveVariantHashMap, blob.DeviceIdToActiveVariantHashMap);
  again.Deserialize(7, R"({"word":["x"],"9":"x","10":["x",3]})");
  EXPECT_EQ(again.DeviceIdToActiveVariantHashMap, (Map{{10, {"x"}}}));
  EXPECT_THROW(again.Deserialize(7, R"({"5":[],"05":[]})"), base::Error);
  EXPECT_THROW(again.Deserialize(7, "{"), base::Error);
}

}  // namespace
}  // namespace game
