/*
 * Fills one chat room with more messages than it keeps, then checks which ids survive, how a
 * limited view is ordered and how large the saved state grows.
 */
#include "backend/services/rooms.h"

#include <gtest/gtest.h>

#include "base/data/json.h"

namespace backend {
namespace {

// A town's chat runs for years.
TEST(ChatRoom, KeepsTheNewestMessagesInTheirOrder) {
  Room room(Room::newState("town", "1", "public", {}));
  for (int i = 1; i <= 450; ++i) EXPECT_TRUE(room.message(room.addMessage("1", std::to_string(i), {}, {}))) << i;
  EXPECT_FALSE(room.message(250));
  EXPECT_TRUE(room.message(251));
  const base::Value view = room.shownTo("1", base::Value::map({{"range", base::Value::map({{"limit", 3}})}}), {});
  std::string text;
  for (const auto& [id, message] : view["messages"].asMap()) text += std::string(message["text"].asText()) + " ";
  EXPECT_EQ(text, "448 449 450 ");
  EXPECT_EQ(room.latestIdOf("449"), 449);
  EXPECT_EQ(room.latestIdOf("3"), 0) << "deleted long ago";

  // These get the ids 451 to 650. Their text alone would take 200 * 2000 = 400,000 bytes, so the
  // bound below holds only if the size limits the room as well.
  for (int i = 0; i < 200; ++i) room.addMessage("2", std::string(2000, 'x'), {}, {});
  EXPECT_LT(base::writeJson(room.state()).size(), 150'000u) << "every new message rewrites the whole room";
  EXPECT_TRUE(room.message(650));
}

}  // namespace
}  // namespace backend
