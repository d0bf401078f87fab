// Promised API names for things that the game does in simpler ways.
#include <gtest/gtest.h>

#include "game/data/save/player_blob.h"
#include "game/forms/collections.h"
#include "game/forms/observable_ref.h"
#include "game/forms/quest_forms.h"
#include "game/forms/stats_helper.h"
#include "sdk/core/json.h"
#include "tests/kit/content_maker.h"

namespace game {
namespace {

// SetObservable reports a change even when the same target is set again, but it replaces the old
// subscription. The count runs 2 after both calls, 3 after a becomes 5, 4 after the switch to b,
// and 5 at the end. The second Dispose and the later change of b add nothing.
TEST(ObservableRef, FollowsTheObservableItPointsAt) {
  Observable<int> a(1), b(2);
  ObservableRef<int> ref;
  EXPECT_EQ(toText(ref), "null");
  int changes = 0;
  const auto seen = ref.Changed.on([&] { ++changes; });
  ref.SetObservable(&a);
  ref.SetObservable(&a);
  EXPECT_EQ(changes, 2);
  a.SetValue(5);
  EXPECT_EQ(changes, 3) << "only one subscription, although it was set twice";
  ref.SetObservable(&b);
  a.SetValue(6);
  EXPECT_EQ(changes, 4);
  EXPECT_EQ(ref.Value(), 2);
  ref.Dispose();
  ref.Dispose();
  b.SetValue(7);
  EXPECT_EQ(changes, 5);
  EXPECT_EQ(ref.Value(), 0);
}

TEST(DictionaryView, TakesPairsAndValuesOfAnyType) {
  using base::Any;
  SafeObservableDictionary<std::string, int32_t> inventory;
  int changes = 0;
  const auto seen = inventory.CollectionModified.on([&](const auto&) { ++changes; });
  forms::DictionaryView view(inventory);
  view.Add({"coin", 5});
  view.Add(Any("key"), Any(1));
  view.SetItem(Any("key"), Any(2));
  EXPECT_EQ(*view.Item(Any("key")).as<int32_t>(), 2);
  EXPECT_TRUE(view.Contains({"coin", 5}));
  EXPECT_FALSE(view.Contains({"coin", 6}));
  // A lone value is not a pair, so the answer is false and not an exception.
  EXPECT_FALSE(view.Contains(Any(5)));
  EXPECT_THROW(view.SetItem(Any("coin"), Any("many")), base::WrongType);
  EXPECT_THROW(view.Item(Any("gem")), base::NotFound);
  // Two additions and one replacement make three. The rejected SetItem and the failed lookup must
  // not report a change.
  EXPECT_EQ(changes, 3);
  std::vector<std::pair<std::string, int32_t>> pairs(3);
  // The two entries fill places 1 and 2 of three. Starting at 2 they would need a place 3, which
  // is why the next copy must throw.
  forms::CopyTo(inventory, pairs, 1);
  EXPECT_EQ(pairs[2].second, 2);
  EXPECT_THROW(forms::CopyTo(inventory, pairs, 2), base::BadArgument);
  // Remove goes by the key alone: 99 is not the stored 5, yet the coin is gone. Contains above
  // compares the value as well.
  EXPECT_TRUE(view.Remove({"coin", 99}));
  view.Remove(Any("key"));
  EXPECT_EQ(inventory.Count(), 0);
}

TEST(Stats, AddUpByName) {
  PlayerBlob blob;
  StatsHelper::IncrementPlayerStatData(blob, "merges", 3);
  StatsHelper::IncrementPlayerStatData(blob, "merges", 2);
  EXPECT_EQ(blob.PlayerStats["merges"], 5);
  EXPECT_EQ(StatsHelper::GetEventPlayerStatName("spring", "wins"), "spring_wins");
  // Without a stat name there is no result at all, rather than a name ending in an underscore.
  EXPECT_FALSE(StatsHelper::GetEventPlayerStatName("spring", ""));

  // The three entries cover a number as text, a plain number and an entry without a value, which
  // counts as 0.
  const auto all = sdk::Json::Deserialize(R"({"ann": {"wins": {"v": "7"}, "games": {"v": 9}, "points": {}}})");
  const auto stats = StatsHelper::ParseEventStatsForPlayer(all, "ann");
  EXPECT_EQ(stats.wins, 7);  // as in saves, a number may be a text
  EXPECT_EQ(stats.games, 9);
  EXPECT_EQ(stats.points, 0);
}

TEST(QuestForms, RewardsAndWaitsKeepTheirOldTexts) {
  ProtoDatabase db;
  loadMade(db, [](ContentMaker& content) { content.add<ProtoCityItem>("EPGreen").FontSprite = "leaf"; });
  // An item missing from the database gives an empty text. The killed flag replaces the whole
  // debug text, including the minigame's name.
  const std::pair<std::string, std::string> cases[] = {
      {forms::DailyTaskRewardCellViewModel{db, "EPGreen", 3}.GetItemString(), "<sprite name=\"leaf\">"},
      {forms::DailyTaskRewardCellViewModel{db, "gone", 3}.GetItemString(), ""},
      {forms::MinigameReady{"Pachinko"}.DebugString(), "Minigame Pachinko Ready"},
      {forms::MinigameReady{"Pachinko", true}.DebugString(), "Killed"},
      {forms::MinigameRollOver{}.DebugString(), "Minigame Rollover"},
      {forms::MinigameRollOver{true}.DebugString(), "Killed"},
      {std::string(forms::ProtoActionHelper::GetActionTypes().front()), "ErrorAction"},
  };
  for (const auto& [is, expected] : cases) EXPECT_EQ(is, expected);
}

}  // namespace
}  // namespace game
