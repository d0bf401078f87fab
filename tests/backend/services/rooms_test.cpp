#include "backend/services/rooms.h"

#include <gtest/gtest.h>

#include "backend/game/neighbours.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"

namespace backend {
namespace {

// A town's chat runs for years.
TEST(Room, KeepsTheNewestMessagesInTheirOrder) {
  Room room(Room::begin("town", "1", "public", {}));
  for (int i = 1; i <= 450; ++i) EXPECT_TRUE(room.message(room.say("1", std::to_string(i), {}, {}))) << i;
  EXPECT_FALSE(room.message(250));
  EXPECT_TRUE(room.message(251));
  const base::Value shown = room.shownTo("1", base::Value::map({{"range", base::Value::map({{"limit", 3}})}}), {});
  std::string said;
  for (const auto& [id, message] : shown["messages"].asMap()) said += std::string(message["text"].asText()) + " ";
  EXPECT_EQ(said, "448 449 450 ");
  EXPECT_EQ(room.whenSaid("449"), 449);
  EXPECT_EQ(room.whenSaid("3"), 0) << "deleted long ago";

  for (int i = 0; i < 200; ++i) room.say("2", std::string(2000, 'x'), {}, {});
  EXPECT_LT(base::writeJson(room.state()).size(), 150'000u) << "every new message rewrites the whole room";
  EXPECT_TRUE(room.message(650));
}

// Also after a restart, when the room's file tells who created it.
TEST(Rooms, LetWhoHasBegunTheMostGiveOneUp) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  const base::TempFolder folder;
  const auto begin = [&](Rooms& rooms, const std::string& id, const std::string& founder, bool isUsed) {
    clock->advance(1);
    Room& room = rooms.add(Room(Room::begin(id, founder, "public", {})));
    if (isUsed) {
      for (const char* player : {"7", "8"}) room.part("subscribers").asMap().set(player, 1);
      room.say("7", "Hello!", {}, {});
    }
    rooms.changed(room);
  };
  {
    Rooms rooms(folder.path(), 8);
    const std::string neighbour = std::to_string(neighbours()[0].player);
    for (const char* id : {"town1", "town2", "town3", "town4"}) begin(rooms, id, neighbour, false);
    begin(rooms, "team", "20", false);
    begin(rooms, "flood1", "30", true);
    begin(rooms, "flood2", "30", false);
    begin(rooms, "flood3", "30", true);
  }
  Rooms rooms(folder.path(), 8);
  const auto left = [&] {
    std::string ids;
    for (const auto& [id, room] : rooms.all()) ids += id + " ";
    return ids;
  };
  begin(rooms, "club", "21", false);
  EXPECT_EQ(left(), "club flood1 flood3 team town1 town2 town3 town4 ") << "the room without messages goes first";
  begin(rooms, "choir", "22", false);
  EXPECT_EQ(left(), "choir club flood3 team town1 town2 town3 town4 ") << "then the oldest room";
  begin(rooms, "flood4", "31", true);
  EXPECT_EQ(left(), "choir club flood4 team town1 town2 town3 town4 ") << "in a tie, the newest player's room";
}

TEST(Rooms, LetWhoFillsThemLoseTheOldest) {
  const base::TempFolder folder;
  const auto fill = [](Rooms& rooms, const std::string& id, const std::string& founder, size_t size) {
    Room& room = rooms.add(Room(Room::begin(id, founder, "public", {})));
    room.say(founder, std::string(size, 'x'), {}, {});
    rooms.keep(room);
  };
  const auto left = [](Rooms& rooms) {
    std::string ids;
    for (const auto& [id, room] : rooms.all()) ids += id + " ";
    return ids;
  };
  {
    Rooms rooms(folder.path(), 100, 26'000);
    fill(rooms, "chat", "20", 3000);
    fill(rooms, "town", std::to_string(neighbours()[0].player), 30'000);
    for (const char* id : {"flood1", "flood2", "flood3", "flood4"}) fill(rooms, id, "30", 5000);
    EXPECT_EQ(left(rooms), "chat flood2 flood3 flood4 town ");
  }
  Rooms rooms(folder.path(), 100, 13'000);
  EXPECT_EQ(rooms.all().size(), 3u) << "also after a restart";
  EXPECT_TRUE(rooms.find("chat"));
}

}  // namespace
}  // namespace backend
