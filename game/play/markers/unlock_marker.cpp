// Land that the city's score can open: shows a bubble on its sign, and a tap opens the land.
#include "game/data/records/city.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_picks.h"

namespace game {

namespace {

class UnlockPicks final : public TapPicks {
 public:
  explicit UnlockPicks(const BoardModels& models) : TapPicks(models, "UnlockGuitarPick") {}

  std::vector<int32_t> GetTileIndices() const override {
    std::vector<int32_t> ready;
    for (const ProtoSubdivision* area : models_.land.GetActiveSignSubdivisions()) {
      if (area->SignCoordinate && models_.board.CityScore.Value() >= area->UnlockAmount)
        ready.push_back(area->SignCoordinate->GetIndex());
    }
    return ready;
  }

 private:
  void Tapped(TileCoordinates sign) override { models_.land.TryUnlockSubdivision(sign); }
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeUnlockMarkers(const BoardModels& models) {
  return std::make_unique<UnlockPicks>(models);
}

}  // namespace game
