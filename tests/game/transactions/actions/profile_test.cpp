/*
 * Runs profile actions against a small town and checks both their result and whether they touched
 * the saved blob. Content is built first, by the function given to the town, since the actions
 * look up tutorials, quests and settings there. Each test keeps one town throughout, so later
 * expectations build on the flags and counters that earlier actions left behind.
 */
#include "game/data/records/quest.h"
#include "game/data/records/tutorial.h"
#include "game/transactions/actions/accept_terms_of_service.h"
#include "game/transactions/actions/add_milestone_stat_flag.h"
#include "game/transactions/actions/app_rating.h"
#include "game/transactions/actions/change_player_locale.h"
#include "game/transactions/actions/complete_ftue.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

TEST(Flags, AreWrittenOnlyWhenTheyChange) {
  ActionTown town([](ContentMaker& content) {
    content.add<ProtoFTUE>("welcome");
    content.addSetting("terms_of_service_version", "3");
  });
  // Clears the dirty mark before the run and returns it afterwards, so the answer covers this one
  // action alone. The result type is checked separately, because an action may succeed without
  // writing anything.
  const auto changed = [&](Transaction&& action, TransactionResultType expected = Success) {
    town.blob.IsDirty = false;
    EXPECT_EQ(town.run(action)->ResultType, expected) << action.ToString();
    return town.blob.IsDirty;
  };
  EXPECT_TRUE(changed(SetBlobFlag("jobs", 1)));
  EXPECT_FALSE(changed(SetBlobFlag("jobs", 1)));
  EXPECT_TRUE(changed(CompleteFTUE("welcome")));
  EXPECT_FALSE(changed(CompleteFTUE("welcome")));
  EXPECT_FALSE(changed(CompleteFTUE("goodbye"), UnknownProtoDataID));
  // The flag is present with the value 0, and the first action must still be accepted; only the
  // second finds it already set.
  town.blob.Flags.Set("first merge", 0);
  EXPECT_TRUE(changed(AddMilestoneStatFlag("first merge")));
  EXPECT_FALSE(changed(AddMilestoneStatFlag("first merge"), MilestoneFlagIdAlreadyExists));
  EXPECT_TRUE(changed(AcceptTermsOfService()));
  EXPECT_EQ(town.blob.Flags["TermsOfServiceVersion"], 3);
  // The player now holds 5 while the setting says 3, so the action must succeed without writing.
  town.blob.Flags.Set("TermsOfServiceVersion", 5);
  EXPECT_FALSE(changed(AcceptTermsOfService())) << "an accepted version must not be lowered";
  EXPECT_TRUE(changed(ChangePlayerLocale("de")));
  EXPECT_FALSE(changed(ChangePlayerLocale("de")));
  EXPECT_FALSE(changed(ChangePlayerLocale(""), InvalidLocale));
  EXPECT_FALSE(changed(AppRating("android", "1.0", base::OffsetDate()), InvalidPlatformIdentifier));
}

TEST(Flags, FinishedQuestsSetTheirMissingFlagsAgain) {
  ActionTown town([](ContentMaker& content) {
    const char* chain[] = {"one", "two", "three", "four", "one"};  // a ring: the search must still end
    for (int i = 0; i < 4; ++i) {
      auto& quest = content.add<ProtoQuest>(chain[i]);
      quest.first = i == 0;
      // For i = 3 this reads the fifth entry, "one", which closes the ring.
      quest.nextQuestId = chain[i + 1];
      quest.Rewards.resize(1);
      quest.Rewards[0].flag = std::string("after ") + chain[i];
    }
  });
  // Only "three" is stored as completed, yet the quests before it count as finished too. "four"
  // comes after it, so its flag must stay absent.
  town.blob.CompletedQuest.SetValue("three");
  EXPECT_EQ(town.code(EnsureFTUEFlagsSet()), Success);
  EXPECT_EQ(town.blob.Flags.Keys(), (std::vector<std::string>{"after one", "after two", "after three"}));
  town.blob.CompletedQuest.SetValue("a quest that is gone");
  EXPECT_EQ(town.code(EnsureFTUEFlagsSet()), Success);
}

TEST(Sessions, AreCountedByDay) {
  ActionTown town;
  // The day starts at 09:00 on 29 February. One hour later is the same day, so the count becomes 2
  // and the timestamp stays at the first session. 86400 seconds later is 1 March, and the count
  // starts again at 1.
  const auto day = base::OffsetDate::utc(base::Date::of(2024, 2, 29, 9));
  town.code(IncrementSessionCount(day));
  town.code(IncrementSessionCount(day.plusSeconds(3600)));
  EXPECT_EQ(town.blob.SessionInfo.SessionCount.Value(), 2);
  EXPECT_EQ(town.blob.SessionInfo.SessionTimestamp.Value(), day);
  town.code(IncrementSessionCount(day.plusSeconds(86400)));
  EXPECT_EQ(town.blob.SessionInfo.SessionCount.Value(), 1);
}

}  // namespace
}  // namespace game
