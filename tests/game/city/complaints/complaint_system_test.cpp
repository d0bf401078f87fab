/*
 * Checks when complaints about a building open and close, for unhappy homes, crowded homes and
 * landmarks that are cut off. The tests change the city by building, visiting or raising an event
 * by hand, then read IsComplaining and Count or record the tiles passed to CloseComplaint. A
 * complaint can exist before it is shown: IsComplaining turns true at once, while SpawnComplaint
 * waits for the cooldown.
 */
#include "game/city/complaints/complaint_system.h"

#include <gtest/gtest.h>

#include "game/data/records/building.h"
#include "game/data/records/setting.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(Complaints, StayUntilTheHomeIsHappy) {
  District city({"H##.", "...."}, [](ContentMaker& content) { content.addSetting("ComplaintCooldownSeconds", "10"); });
  auto& sad = *city.systems.ComplaintSystemHappiness;
  int opened = 0, closed = 0;
  const auto opening = sad.SpawnComplaint.on([&](int32_t) { ++opened; });
  const auto closing = sad.CloseComplaint.on([&](int32_t) { ++closed; });
  city.build(3, 0, 'H');  // no home is happy there
  EXPECT_TRUE(sad.IsComplaining(District::at(3, 0)));
  // 50 frames of 0.1 seconds are 5 seconds, half of the cooldown of 10. The next 160 frames bring
  // the total to 21 seconds, when two complaints have opened in a district with two homes.
  city.stage.frames(50, 0.1);
  EXPECT_EQ(opened, 0) << "residents wait a while before they complain";
  city.stage.frames(160, 0.1);
  EXPECT_EQ(opened, 2);
  city.build(1, 1, 'P');
  city.stage.frames(100, 0.1);
  EXPECT_GT(closed, 0);
  EXPECT_EQ(sad.Count(), 0u);
  const int before = opened;
  // Another 30 seconds are three cooldowns, long enough for a complaint that was only hidden to
  // open again.
  city.stage.frames(300, 0.1);
  EXPECT_EQ(opened, before);
}

TEST(Complaints, ComeFromHomesThatNoParkHasEverReached) {
  District city({"H##."});
  EXPECT_TRUE(city.systems.ComplaintSystemHappiness->IsComplaining(District::at(0, 0)));
  city.systems.CitySim->OnCrowded.raise(District::at(0, 0));
  std::vector<int32_t> closed;
  base::Subscriptions subscriptions;
  // The casts give both pointers one type, which a braced list in a range-for needs. The
  // subscriptions start after both complaints exist, so the list receives only what the visit
  // closes.
  for (ComplaintSystem* system : {static_cast<ComplaintSystem*>(city.systems.ComplaintSystemHappiness.get()),
                                  static_cast<ComplaintSystem*>(city.systems.ComplaintSystemCrowded.get())})
    subscriptions += system->CloseComplaint.on([&](int32_t tile) { closed.push_back(tile); });
  const auto neighbours = std::make_shared<CityData>();
  neighbours->TileDict.Set(District::at(5, 5), std::make_shared<TileData>("BuildingHome", 1));
  city.board.Visit(sdk::Pid(int64_t{42}), std::make_shared<PlayerBlob>(0, &city.db), "0", neighbours);
  // Parentheses matter here: they make two equal entries, while braces would make a list of the
  // number 2 and the tile.
  EXPECT_EQ(closed, std::vector(2, District::at(0, 0))) << "complaints would float over the neighbour's city";
  EXPECT_EQ(city.systems.ComplaintSystemHappiness->Count(), 0u) << "the visitor can't help there";
}

TEST(Complaints, EndWhenTheHouseIsRemoved) {
  District city({"H##.", "...."}, [](ContentMaker& content) { content.addSetting("ComplaintCooldownSeconds", "10"); });
  city.build(3, 0, 'H');
  for (ComplaintSystem* system : {static_cast<ComplaintSystem*>(city.systems.ComplaintSystemHappiness.get()),
                                  static_cast<ComplaintSystem*>(city.systems.ComplaintSystemCrowded.get())}) {
    // The previous round has emptied this plot, so the home must be there again before the second
    // system is tested.
    city.build(3, 0, 'H');
    city.systems.CitySim->OnCrowded.raise(District::at(3, 0));
    ASSERT_TRUE(system->IsComplaining(District::at(3, 0)));
    std::vector<int32_t> closed;
    const auto subscription = system->CloseComplaint.on([&](int32_t tile) { closed.push_back(tile); });
    city.build(3, 0, '.');
    EXPECT_FALSE(system->IsComplaining(District::at(3, 0)));
    EXPECT_TRUE(std::ranges::count(closed, District::at(3, 0)) > 0) << "the complaint would float over the empty plot";
  }
}

TEST(Complaints, ComeFromALandmarkToWhichNoRoadLeads) {
  District city({"H###", "....", "...."}, [](ContentMaker& content) {
    ProtoBuilding& landmark = content.add<ProtoBuilding>("BuildingLibrary");
    landmark.OutingData.OutingTarget = true;
    landmark.OutingData.LootDrops.emplace_back().ItemId = "Coin";
  });
  const ComplaintSystemCutOff sad(city.systems.Session, city.board, city.rates);
  city.device.place({0, 2}, "BuildingLibrary");
  // Constructed after the landmark is placed but before the test raises a report, so its complaint
  // must come from the city as it stands at construction.
  const ComplaintSystemCutOff later(city.systems.Session, city.board, city.rates);
  EXPECT_TRUE(later.IsComplaining(District::at(0, 2))) << "a quiet city sends no report that would start the complaint";
  city.rates.OnReport.raise();
  EXPECT_TRUE(sad.IsComplaining(District::at(0, 2)));
  // This road touches the landmark at (0, 2) only diagonally and joins the street at (1, 0).
  city.build(1, 1, '#');  // cars turn in across the corner
  city.rates.OnReport.raise();
  EXPECT_FALSE(sad.IsComplaining(District::at(0, 2)));
}

}  // namespace
}  // namespace game
