#include <gtest/gtest.h>

#include "game/transactions/actions/set_blob_flag.h"
#include "tests/kit/line/world.h"

namespace backend {
namespace {

// The first session of many players: the city grows before there is an account.
TEST(FirstLogin, KeepsWhatWasDoneBefore) {
  for (const bool restarted : {false, true}) {
    kit::World world({.seedCitizens = false});
    kit::Device& phone = world.Phone;
    phone.Kill();
    phone.Player.SetValue(sdk::Pid());
    phone.Id.SetValue(0);
    phone.Start();
    world.Begin(phone);
    for (int i = 0; i < 3; ++i) {
      world.Clock->advance(1.0);
      world.Mark(phone);
    }
    const auto push = [&] { return phone.Processor().PushAsync().value().ResultType; };
    EXPECT_EQ(push(), game::PushResultType::TransactionWantsToRetryLater);
    phone.Player.SetValue(world.Player);
    phone.Id.SetValue(1001);
    if (restarted) phone.Kill(), phone.Start();
    world.Mark(phone);
    EXPECT_EQ(push(), game::PushResultType::PushedAllChanges);
    EXPECT_EQ(world.MarksOf(phone), 4);
    EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredSum());
    EXPECT_EQ(phone.Processor().PullAsync().value().ResultType, game::PullResultType::AlreadyInSync);
  }
}

// Phones are restored from backups that are weeks old.
TEST(Backups, RepeatNothingThatWasSentSince) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Processor().SynchronizeAsync().value();
  world.Mark(phone);
  std::map<std::string, std::string> backup;
  for (const std::string& name : base::listFiles(phone.Folder.path()))
    backup[name] = base::readFile(phone.Folder.file(name));
  for (int i = 0; i < 150; ++i) {
    phone.Processor().PushAsync().value();
    phone.Do<game::SetBlobFlag>("visits", i);
  }
  phone.Processor().PushAsync().value();
  phone.Kill();
  for (const auto& [name, bytes] : backup) base::writeFile(phone.Folder.file(name), bytes);
  phone.Start();
  world.Mark(phone);
  phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(world.MarksOf(phone), 2);
  EXPECT_EQ(phone.Blob().Flags["visits"], 149);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredSum());
}

// A player turns the device's clock, and the server lives on the same device.
TEST(TurnedClock, LocksNobodyOut) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  const auto turn = [&](int64_t hours) {
    world.Clock->turn({hours * base::TimeSpan::kHour});
    base::syncUtc();
    phone.Kill(), phone.Start();
  };
  world.Begin(phone);
  turn(24);
  world.Mark(phone);
  phone.Processor().SynchronizeAsync().value();
  turn(-24);
  phone.Processor().PullAsync().value();
  world.Mark(phone);
  phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(world.MarksOf(phone), 2);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredSum());
}

}  // namespace
}  // namespace backend
