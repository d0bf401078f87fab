/*
 * Lets two players set, raise and delete scores on one board of an in-process backend, and reads
 * the ranking back in several ways. The expected places follow from the calls before: Ada has 10,
 * and Ben reaches 14 in two steps.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/leaderboard/leaderboard_service.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

TEST(Leaderboards, RankScores) {
  backend::Backend backend({}, backend::allServices());
  const kit::Player ada(backend, 20000000001), ben(backend, 20000000002);
  LeaderboardV2ServiceJson ofAda(ada.connection.client), ofBen(ben.connection.client);
  const LeaderboardId board("likes/week");
  EXPECT_TRUE(ada.wait(ofAda.SetScore(board, 10, "", "", {})).IsSuccessful());
  EXPECT_TRUE(ben.wait(ofBen.IncrementScore(board, 7, "gold", "", {})).IsSuccessful());
  EXPECT_TRUE(ben.wait(ofBen.IncrementScore(board, 7, "", "hi", {})).IsSuccessful());
  // The last argument names Ada, and Ben's token does not allow him to write her score.
  EXPECT_EQ(ben.wait(ofBen.SetScore(board, 0, "", "", ada.pid)).ErrorValue(),
            LeaderboardError::SelfAuthUnauthorizedQid);
  const auto page = ada.wait(ofAda.GetLeaderboardData(board, {}, -1, 5, "", true, true, {}, false));
  ASSERT_EQ(page.Entries.size(), 2u);
  EXPECT_EQ(page.Entries[0].PlayerId, ben.pid);
  // The two increments add up to 14, and the later extra text stays with the entry.
  EXPECT_EQ(page.Entries[0].Score, 14);
  EXPECT_EQ(page.Entries[0].Extra, "hi");
  // With zero neighbours on both sides, just Ben's own entry is left.
  const auto own = ben.wait(ofBen.GetLeaderboardDataForPlayerId(board, ben.pid, {}, 0, 0, false, true, {}, false));
  ASSERT_EQ(own.Entries.size(), 1u);
  EXPECT_EQ(own.Entries[0].Extra, "hi");
  ASSERT_TRUE(page.Metadata);
  EXPECT_TRUE(page.Metadata->IsActive);
  // Her 10 points are below Ben's 14.
  EXPECT_EQ(ada.wait(ofAda.GetPlayerData(ada.pid, false, false, true, false)).Entries.at(0).Rank, 2);
  EXPECT_TRUE(ada.wait(ofAda.DeleteScore(board)).IsSuccessful());
  // Ada's score is gone, so asking for both players finds Ben alone.
  EXPECT_EQ(ben.wait(ofBen.GetScoresFromList({ada.pid, ben.pid}, board, false, true, {})).Entries.size(), 1u);
}

}  // namespace
}  // namespace sdk
