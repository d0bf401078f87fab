/*
 * Follows the state of project books, which the system derives from the save: whether the book's
 * item is discovered, how much of it the player has, which page is reached and whether the coins
 * suffice. The tests write into the player's save and read the state right after it. Becoming new
 * again is different, as it depends on time and needs frames to pass. Notifications and counted
 * events are checked too, since repeated ones would be wrong.
 */
#include "game/city/projects/project_monitoring_system.h"

#include <gtest/gtest.h>

#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;
using enum ProjectScheduleState;

// A book with these pages, which are filled with leaves.
void addParks(ContentMaker& content, std::vector<ProtoProjectChoice> pages) {
  for (const char* id : {"Coin", "Leaf"}) content.add<ProtoCityItem>(id);
  content.add<ProtoProject>("pond").GoldCost = 3000;
  content.add<ProtoProject>("grove").GoldCost = 2000;
  auto& parks = content.add<ProtoProjectSchedule>("parks");
  parks.ItemId = "Leaf";
  parks.ProjectChoices = std::move(pages);
}

TEST(Projects, FollowWhatThePlayerCollects) {
  District city({"#"}, [](ContentMaker& content) {
    addParks(content, {{5, "pond", "grove"}, {8, "pond"}});
    content.addSetting("NewProjectReminder", "60");
  });
  auto& projects = *city.systems.ProjectMonitoringSystem;
  PlayerBlob& blob = city.device.blob();
  // A reference to the system's own state, so each step below sees the update without asking
  // again.
  const ProjectMonitoringSystem::ProjectState& state = *projects.GetProgress("parks");
  int notifications = 0;
  const auto subscription = projects.OnProjectStatusChanged.on([&](const std::string&) { ++notifications; });
  // Each row has a change, the state it leads to, the number of leaves and the number of
  // notifications. The rows build on one another. A sixth leaf on a page that needs five is
  // silent, while the coins for the grove are announced although the state stays the same.
  const std::tuple<std::function<void()>, ProjectScheduleState, int, int> steps[] = {
      {[&] { blob.Inventory.Set("Leaf", 2); }, LOCKED, 0, 0},
      {[&] { blob.DiscoveredIds.Add("Leaf"); }, JUST_UNLOCKED, 2, 1},
      {[&] { blob.Inventory.Set("Leaf", 4); }, JUST_UNLOCKED, 4, 1},
      {[&] { blob.Inventory.Set("Leaf", 5); }, COMPLETE, 5, 1},
      {[&] { blob.Inventory.Set("Leaf", 6); }, COMPLETE, 6, 0},
      {[&] { blob.Inventory.Set("Coin", 2000); }, COMPLETE, 6, 1},  // enough for the cheaper one
      {[&] { blob.ProjectScheduleProgress.Set("parks", 1); }, ACTIVE, 6, 1},
      {[&] { blob.ProjectScheduleProgress.Set("parks", 2); }, ALL_COMPLETE, 6, 1}};
  for (const auto& [step, expected, amount, changes] : steps) {
    notifications = 0;
    step();
    EXPECT_EQ(state.State, expected);
    // A locked book shows 0, even though two leaves are already there.
    EXPECT_EQ(state.Current, state.State == LOCKED ? 0 : amount);
    EXPECT_EQ(notifications, changes) << "of " << amount;
  }
  EXPECT_EQ(city.counts.back().family, "pond:grove");
}

TEST(Projects, CostWhatTheirOwnPageSays) {
  District city({"#"}, [](ContentMaker& content) { addParks(content, {{5, "grove"}, {5, "pond"}}); });
  city.reloadBoard();
  PlayerBlob& blob = city.device.blob();
  blob.DiscoveredIds.Add("Leaf");
  blob.Inventory.Set("Leaf", 10);
  blob.Inventory.Set("Coin", 2000);
  const auto& state = *city.systems.ProjectMonitoringSystem->GetProgress("parks");
  EXPECT_TRUE(state.MeetsGoldRequirement);
  // Turns from the page with the grove to the one with the pond. The 2000 coins no longer suffice,
  // although the purse hasn't changed.
  blob.ProjectScheduleProgress.Set("parks", 1);
  EXPECT_FALSE(state.MeetsGoldRequirement);
}

TEST(Projects, SuggestTheBookThatThePlayerCanContinue) {
  District city({"#"}, [](ContentMaker& content) {
    addParks(content, {{10, "pond"}});
    content.add<ProtoCityItem>("Stone");
    auto& avenues = content.add<ProtoProjectSchedule>("avenues");
    avenues.ItemId = "Stone";
    avenues.ProjectChoices = {{10, "grove"}};
  });
  city.reloadBoard();
  PlayerBlob& blob = city.device.blob();
  const auto suggested = [&] {
    // The pointer is null when there is nothing to suggest.
    const ProtoProjectSchedule* book = city.systems.ProjectMonitoringSystem->SuggestedSchedule();
    return book ? book->id : "none";
  };
  EXPECT_EQ(suggested(), "none") << "all are locked";
  for (const char* item : {"Stone", "Leaf"}) blob.DiscoveredIds.Add(item);
  blob.Inventory.Set("Stone", 3);
  blob.Inventory.Set("Leaf", 4);
  EXPECT_EQ(suggested(), "parks") << "more of its points are there";
  blob.Inventory.Set("Stone", 10);
  blob.Inventory.Set("Leaf", 10);
  // Both books are full now. 2500 coins pay for the grove in "avenues" but not for the pond in
  // "parks".
  blob.Inventory.Set("Coin", 2500);
  EXPECT_EQ(suggested(), "avenues") << "the other one is too expensive";
  blob.Inventory.Set("Coin", 3000);
  EXPECT_EQ(suggested(), "parks");
}

TEST(Projects, AreReadyOnceAlsoWhenTheServersSaveComes) {
  District city({"#"}, [](ContentMaker& content) {
    content.add<ProtoCityItem>("Leaf");
    auto& parks = content.add<ProtoProjectSchedule>("parks");
    parks.ItemId = "Leaf";
    parks.ProjectChoices = {{5, "pond"}, {8, "pond"}};
  });
  PlayerBlob& blob = city.device.blob();
  blob.DiscoveredIds.Add("Leaf");
  // Set before the leaves arrive. In the other order the first page, which needs five, would be
  // full as well and could be counted as ready.
  blob.ProjectScheduleProgress.Set("parks", 1);
  blob.Inventory.Set("Leaf", 9);
  const auto countReady = [&] { return std::ranges::count(city.counts, base::OptText("ready"), &CountStat::phylum); };
  ASSERT_EQ(countReady(), 1);
  // A copy of the save goes out and comes back, as if the server had sent the same one. The state
  // must hold without a second "ready".
  PlayerBlob servers;
  servers.CopyFrom(blob);
  blob.CopyFrom(servers);
  EXPECT_EQ(city.systems.ProjectMonitoringSystem->GetProgress("parks")->State, COMPLETE);
  EXPECT_EQ(countReady(), 1);
}

TEST(Projects, BecomeNewEvenIfTheGameWasRestartedMeanwhile) {
  District city({"#"}, [](ContentMaker& content) {
    addParks(content, {{5, "pond"}});
    content.addSetting("NewProjectReminder", "60");
  });
  PlayerBlob& blob = city.device.blob();
  blob.DiscoveredIds.Add("Leaf");
  // The time at which the page was begun is kept in the save, so the wait can go on after the
  // reload.
  blob.NewProjects.set("parks", base::offsetNow());
  city.reloadBoard();
  // 700 frames of 0.1 come to 70, just past the reminder of 60.
  city.stage.frames(700, 0.1);
  EXPECT_EQ(city.systems.ProjectMonitoringSystem->GetProgress("parks")->State, NEW);
}

TEST(Projects, AreShownAsNewAgainAfterAWhile) {
  // The second pass makes the changes in a copy of the save, which then arrives as a whole. The
  // reminder has to start from that as well as from single changes.
  for (const bool onAnotherDevice : {false, true}) {
    SCOPED_TRACE(onAnotherDevice);
    District city({"#"}, [](ContentMaker& content) {
      for (const auto& [id, item] : {std::pair("avenues", "Stone"), std::pair("parks", "Leaf")}) {
        content.add<ProtoCityItem>(item);
        auto& book = content.add<ProtoProjectSchedule>(id);
        book.ItemId = item;
        book.ProjectChoices = {{5, "pond"}, {8, "pond"}};
      }
      content.addSetting("NewProjectReminder", "60");
    });
    PlayerBlob& blob = city.device.blob();
    for (const char* item : {"Stone", "Leaf"}) blob.DiscoveredIds.Add(item);
    // Eight stones fill the second page of "avenues", which is the page both books turn to below.
    blob.Inventory.Set("Stone", 8);  // a page that is full is never new, and must not hold back the next book
    city.reloadBoard();
    const auto& state = *city.systems.ProjectMonitoringSystem->GetProgress("parks");
    EXPECT_EQ(state.State, ACTIVE);
    PlayerBlob other;
    other.CopyFrom(blob);
    // Must be a reference, so that the changes reach the chosen save itself and not another copy.
    PlayerBlob& played = onAnotherDevice ? other : blob;
    for (const char* book : {"avenues", "parks"}) {
      played.NewProjects.set(book, base::offsetNow());
      played.ProjectScheduleProgress.Set(book, 1);
    }
    if (onAnotherDevice) blob.CopyFrom(other);
    // Too short for the reminder, so the book must not be shown as new right after its page was
    // turned.
    city.stage.frames(50);
    EXPECT_EQ(state.State, ACTIVE);
    city.stage.frames(700, 0.1);
    EXPECT_EQ(state.State, NEW);
  }
}

}  // namespace
}  // namespace game
