/*
 * Follows the critter system through one long scenario: choosing a park, filling the wilderness,
 * launching a balloon, reloading the city and visiting a neighbour. The system decides what
 * appears and when, and a recording view notes the calls it gets. The steps build on each other,
 * so the counts expected later depend on the critters and tiles left by earlier steps.
 */
#include "game/city/critters/critter_system.h"

#include <gtest/gtest.h>

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

// Stands in for the visible side of the critters. It has room for three wild ones, and its list
// shrinks only through ClearAllCritters, so a lower count later means that the system has cleared
// the view.
struct RecordingView final : ICritterView {
  bool CanSpawnWildernessCritters() const override { return wildCritters.size() < 3; }
  Critter* ActiveBalloon() const override { return nullptr; }
  void SpawnWildernessCritter(const ProtoCritter& critter, TileCoordinates) override {
    wildCritters.push_back(critter.id);
  }
  void SpawnParkCritter(const ProtoCritter&, TileCoordinates) override {}
  void SpawnHotAirBalloon(const ProtoCritter&, TileCoordinates tile, bool) override { balloons.push_back(tile); }
  void OnEmptyTileFilled(TileCoordinates) override { ++filledTileCount; }
  void OnParkTileChanged(TileCoordinates) override {}
  void OnInspect(std::optional<TileCoordinates>) override {}
  void OnZoopStart(const glm::vec3&, float) override {}
  void OnZoopComplete(Critter&) override {}
  bool HoldsBalloon() const override { return false; }
  void OnBalloonExit(Critter&) override {}
  void ClearAllCritters() override { wildCritters.clear(); }
  std::vector<std::string> wildCritters;
  std::vector<TileCoordinates> balloons;
  int filledTileCount = 0;
};

TEST(Critters, FindTheParkThatNeedsThem) {
  District city({"#P...P", "......"}, [](ContentMaker& content) {
    auto& park = content.add<ProtoBuilding>("BuildingPark");
    park.ZoneData.emplace().Type = ZoneType::FROSTING;
    park.ConstructionData.UpgradeXpProgression = BuildingXPProgression::CRITTER;
    content.add<ProtoCritter>("duck").SpawnWeight = 1;
    auto& balloon = content.add<ProtoCritter>("balloon");
    balloon.CritterType = CritterType::Balloon, balloon.SpawnWeight = 1;
    content.addSetting("critterReturningMinTime", "600");
    content.addSetting("critterReturningMinSpawnAmount", "2");
    content.addSetting("critterReturningMaxSpawnAmount", "3");
  });
  CritterSystem& critters = *city.systems.CritterSystem;
  EXPECT_TRUE(critters.HasEmptyPark());
  // Positions are tile centres: the park on tile 1 is found at 1.5, the one on tile 5 at 5.5.
  EXPECT_EQ(critters.FindPark({0.5f, 0, 0.5f}, false)->x, 1.5f);
  // The tile is changed as a clone and then set again, which replaces the entry in TileDict
  // instead of editing it in place.
  const auto lived = city.board.Get(District::at(1, 0))->Clone();
  lived->CritterId = "duck";
  city.board.City()->TileDict.Set(District::at(1, 0), lived);
  EXPECT_EQ(critters.FindPark({0.5f, 0, 0.5f}, false)->x, 5.5f) << "the empty park, however far away";

  RecordingView view;
  critters.SetView(&view);
  // The view would still accept a third, so it is the system that stops at two.
  EXPECT_EQ(view.wildCritters.size(), 2u) << "animals have come while the player was away";
  for (int i = 0; i < 5; ++i) critters.TrySpawnWildernessCritter();
  // The balloon has the same spawn weight as the duck, yet must not turn up among the wild
  // critters.
  EXPECT_EQ(view.wildCritters, std::vector<std::string>(3, "duck"));
  critters.SpawnHotAirBalloon(false);
  ASSERT_EQ(view.balloons.size(), 1u);
  EXPECT_EQ(view.balloons[0].x, city.board.CityDimensions.MinX - 1)
      << "the first balloon appears where a new player is looking";
  kit::acceptSave(city.device.processor());
  city.build(2, 0, 'H');
  EXPECT_EQ(view.filledTileCount, 1);
  // The two absences lie on either side of critterReturningMinTime, which is 600. After 500
  // seconds the three critters from before are gone and none return; after 700 seconds two do.
  for (const int seconds : {500, 700}) {
    city.board.City()->LastBankTime.SetValue(base::offsetNow().plusSeconds(-seconds));
    city.reloadBoard();
    EXPECT_EQ(view.wildCritters.size(), seconds < 600 ? 0u : 2u) << seconds;
  }
  // The view is declared after the city and so is destroyed before it; detaching it keeps the
  // system from holding a dangling pointer.
  critters.SetView(nullptr);
  // The park on tile 5 still has no critter, so the change below can only come from the visit.
  ASSERT_TRUE(critters.HasEmptyPark());
  city.board.Visit(sdk::Pid(int64_t{42}), std::make_shared<PlayerBlob>(0, &city.db), "0", std::make_shared<CityData>());
  EXPECT_FALSE(critters.HasEmptyPark()) << "that park is not in the neighbour's city";
}

}  // namespace
}  // namespace game
