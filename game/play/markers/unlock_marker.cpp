// Land that the city's score can open: shows a bubble on its sign, and a tap opens the land.
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/city.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_markers.h"

namespace game {

namespace {

class UnlockMarkers final : public TapMarkers {
 public:
  explicit UnlockMarkers(const MarkerContext& context) : TapMarkers(context, "UnlockGuitarPick") {}

  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> ready;
    for (const ProtoSubdivision* area : systems_.LandSubdivisionSystem->GetActiveSignSubdivisions()) {
      if (area->SignCoordinate && systems_.GameboardModel->CityScore.Value() >= area->UnlockAmount)
        ready.push_back(area->SignCoordinate->GetIndex());
    }
    return ready;
  }

 private:
  void OnTapped(TileCoordinates sign) override { systems_.LandSubdivisionSystem->TryUnlockSubdivision(sign); }
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeUnlockMarkers(const MarkerContext& context) {
  return std::make_unique<UnlockMarkers>(context);
}

}  // namespace game
