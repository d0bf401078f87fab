// A finished building is still wrapped: shows a parcel, and a tap unwraps it.
#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_picks.h"
#include "game/shell/sound.h"
#include "game/view/gameboard_view_city.h"

namespace game {

namespace {

class WrappedPicks final : public TapPicks {
 public:
  WrappedPicks(const BoardModels& models, GameboardViewCity& city)
      : TapPicks(models, "WrappedGuitarPick"), city_(city) {}

  std::vector<int32_t> GetTileIndices() const override {
    std::vector<int32_t> ready;
    for (const int32_t site : models_.board.constructing) {
      if (city_.WaitsForHand(TileCoordinates(site))) ready.push_back(site);
    }
    return ready;
  }
  GuitarPick* SpawnPickVisual(engine::SceneObject& handle) override {
    constexpr double kJustBuiltSeconds = 3;  // no sound for buildings finished while the player was away
    const TilePtr site = models_.board.Get(TileCoordinates(TileOf(handle)));
    const auto now = base::offsetNow();
    if (site && (now - site->ConstructionTime).totalSeconds() < kJustBuiltSeconds) RaiseAudio("Knock");
    return TapPicks::SpawnPickVisual(handle);
  }

 private:
  void Tapped(TileCoordinates tile) override { city_.HandlePop(tile); }
  GameboardViewCity& city_;
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeWrappedMarkers(const BoardModels& models, GameboardViewCity& city) {
  return std::make_unique<WrappedPicks>(models, city);
}

}  // namespace game
