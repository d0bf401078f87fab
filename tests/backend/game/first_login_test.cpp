/*
 * Runs a phone that has no player id yet through its first actions, then gives it an account and
 * checks that the waiting actions reach the server, with and without a restart in between.
 */
#include <gtest/gtest.h>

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
    // The three marks from before the account and this one make the 4 expected below, so a lost or
    // doubled mark shows in the count.
    world.Mark(phone);
    EXPECT_EQ(push(), game::PushResultType::PushedAllChanges);
    EXPECT_EQ(world.MarksOf(phone), 4);
    EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredSum());
    EXPECT_EQ(phone.Processor().PullAsync().value().ResultType, game::PullResultType::AlreadyInSync);
  }
}

}  // namespace
}  // namespace backend
