// Cheats that change the player's progress.
#pragma once

#include "game/data/save/player_blob.h"
#include "game/transactions/actions/cheat.h"

namespace game {

// Finishes all quests.
struct CheatSkipQuests final : Cheat<Loss::DevCheat> {
  std::string ToString() const override { return DescribeAction("CheatSkipQuests"); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

// Marks one or all lessons as not completed.
struct CheatResetFTUEs final : Cheat<Loss::DevCheat> {
  std::string Id;
  bool AllFTUEs = false;

  CheatResetFTUEs() = default;
  // Throws BadArgument unless exactly one of the two is given.
  CheatResetFTUEs(std::string id, bool allFTUEs);
  std::string ToString() const override { return DescribeAction("CheatResetFTUEs", Id, AllFTUEs); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

// Opens a project book at one of its pages.
struct CheatSetProjectScheduleProgress final : Cheat<Loss::DevCheat> {
  std::string ProjectScheduleId;
  int32_t TargetIndex = 0;

  CheatSetProjectScheduleProgress() = default;
  // Throws BadArgument if the id is empty or the index negative.
  CheatSetProjectScheduleProgress(std::string projectScheduleId, int32_t targetIndex);
  std::string ToString() const override {
    return base::format("CheatSetProjectScheduleProgress({0},{1})", ProjectScheduleId, TargetIndex);
  }

 protected:
  Outcome Process(Turn& turn) override;
};

// Opens all land of a city.
struct CheatUnlockAllLandSubdivisions final : Cheat<Loss::DevCheat> {
  std::string CityId;

  CheatUnlockAllLandSubdivisions() = default;
  explicit CheatUnlockAllLandSubdivisions(std::string cityId)
      : CityId(Required(std::move(cityId), "City Id is invalid!")) {}
  std::string ToString() const override { return DescribeAction("CheatUnlockAllLandSubdivisions", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

// Removes all visitors' gifts from a city.
struct CheatClearVisitData final : Cheat<Loss::Major> {
  std::string CityId;

  CheatClearVisitData() = default;
  explicit CheatClearVisitData(std::string cityId) : CityId(Required(std::move(cityId), "City Id is invalid!")) {}
  std::string ToString() const override { return DescribeAction("CheatClearVisitData", CityId); }

 protected:
  Outcome Process(Turn& turn) override;
};

// Disables checks of an action's time.
struct CheatSetTimestampCheckingMode final : Cheat<Loss::DevCheat> {
  TimestampCheckingMode Mode = TimestampCheckingMode::EnableAll;

  CheatSetTimestampCheckingMode() = default;
  explicit CheatSetTimestampCheckingMode(TimestampCheckingMode mode) : Mode(mode) {}
  std::string ToString() const override { return DescribeAction("CheatSetTimestampCheckingMode", Mode); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(CheatSkipQuests, Transaction, 430);
CITY_FIELDS_DERIVED(CheatResetFTUEs, Transaction, 413);
CITY_FIELDS_DERIVED(CheatSetProjectScheduleProgress, Transaction, 481);
CITY_FIELDS_DERIVED(CheatUnlockAllLandSubdivisions, Transaction, 491);
CITY_FIELDS_DERIVED(CheatClearVisitData, Transaction, 484);
CITY_FIELDS_DERIVED(CheatSetTimestampCheckingMode, Transaction, 463);
