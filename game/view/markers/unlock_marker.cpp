// Land that the city's score opens: a bubble on its sign says so, and a tap opens it.
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"
#include "game/shell/statistics.h"
#include "game/view/markers/collect_marker.h"
#include "game/view/markers/tap_picks.h"

namespace game {

namespace {

// GetTileIndices lists signs by tile index, and Tapped finds the land again from that same index.
class UnlockPicks final : public TapPicks {
 public:
  explicit UnlockPicks(const BoardModels& models) : TapPicks(models, "UnlockGuitarPick") {}

  std::vector<int32_t> GetTileIndices() const override {
    std::vector<int32_t> ready;
    for (const ProtoSubdivision* area : models_.land.GetActiveSignSubdivisions()) {
      // A score equal to the amount is enough: 120 opens land that asks for 120. Land without a
      // sign coordinate has no place for a bubble and is passed over.
      if (area->SignCoordinate && models_.board.CityScore.Value() >= area->UnlockAmount)
        ready.push_back(area->SignCoordinate->GetIndex());
    }
    return ready;
  }

 private:
  void Tapped(TileCoordinates sign) override {
    const ProtoSubdivision* area = models_.land.GetSubdivision(sign.index);
    // If no land belongs to the sign, nothing is counted and nothing is unlocked.
    if (!area) return;
    const auto& blob = models_.board.Blob();
    // Counted before the attempt, so the score sent is the one before the land opens. It is
    // calculated from the save, and is 0 if there is none.
    TrackCount({.counter = "game_action",
                .kingdom = "expansion",
                .phylum = area->SubdivisionId,
                .class_ = "unlock",
                .genus = std::to_string(blob ? DailyTaskHelper::CalculateCityScore(models_.db, *blob) : 0)});
    models_.land.TryUnlockSubdivision(sign);
  }
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeUnlockMarkers(const BoardModels& models) {
  return std::make_unique<UnlockPicks>(models);
}

}  // namespace game
