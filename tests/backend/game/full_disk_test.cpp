/*
 * Simulates a disk whose last room is being spared, and checks that a player without a save is
 * refused while one whose save was found at the start can go on.
 */
#include <gtest/gtest.h>

#include "sdk/tasks/logging/config.h"
#include "tests/kit/line/world.h"

namespace backend {
namespace {

// Dozens of new accounts must not take the room that known players need to play on.
TEST(FullDisk, IsLeftToPlayersWhoWereHereBefore) {
  constexpr int64_t kAll = int64_t{1} << 60;
  kit::World world({.seedCitizens = false});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
  world.Begin(world.Phone);
  world.Players.setFault("spared", kAll);
  const auto sync = [&] {
    world.Mark(world.Phone);
    return world.Phone.Processor().SynchronizeAsync().value().GetLastPush().ResultType;
  };
  EXPECT_EQ(sync(), game::PushResultType::Exception);
  EXPECT_FALSE(world.Players.hadSave(world.Player));
  world.Players.setFault("spared", 0);
  // This result is not checked, only the next one. Each sync adds one mark, so the three calls
  // give the 3 marks below.
  sync();
  EXPECT_EQ(sync(), game::PushResultType::PushedAllChanges) << "the device has kept all actions and sends them again";
  EXPECT_EQ(world.MarksOf(world.Phone), 3);

  // Opens the same folder again and finds the save there, while world.Players was built before the
  // account existed. So the same player is refused by one and accepted by the other.
  Players restarted(world.Folder.path(), base::Flush::Never);
  for (Players* players : {&world.Players, &restarted}) players->setFault("spared", kAll);
  EXPECT_THROW(world.Players.requireRoomForCity(world.Player), base::IoError);
  EXPECT_NO_THROW(restarted.requireRoomForCity(world.Player));
  EXPECT_THROW(restarted.requireRoomForCity(sdk::Pid(20000000002)), base::IoError);
}

}  // namespace
}  // namespace backend
