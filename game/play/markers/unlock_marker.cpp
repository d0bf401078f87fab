// Land that the city's score can open: shows a bubble on its sign, and a tap opens the land.
#include "game/data/records/city.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_markers.h"

namespace game {

namespace {

class UnlockMarkers final : public TapMarkers {
 public:
  explicit UnlockMarkers(const BoardModels& models) : TapMarkers(models, "UnlockGuitarPick") {}

  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> ready;
    for (const ProtoSubdivision* area : models_.Land.GetActiveSignSubdivisions()) {
      if (area->SignCoordinate && models_.Board.CityScore.Value() >= area->UnlockAmount)
        ready.push_back(area->SignCoordinate->GetIndex());
    }
    return ready;
  }

 private:
  void OnTapped(TileCoordinates sign) override { models_.Land.TryUnlockSubdivision(sign); }
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeUnlockMarkers(const BoardModels& models) {
  return std::make_unique<UnlockMarkers>(models);
}

}  // namespace game
