// A finished building is still wrapped: shows a parcel, and a tap unwraps it.
#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_markers.h"
#include "game/shell/sound.h"
#include "game/view/gameboard_view_city.h"

namespace game {

namespace {

class WrappedMarkers final : public TapMarkers {
 public:
  WrappedMarkers(const BoardModels& models, GameboardViewCity& city)
      : TapMarkers(models, "WrappedGuitarPick"), city_(city) {}

  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> ready;
    for (const int32_t site : models_.Board.constructing) {
      if (city_.WaitsForTap(TileCoordinates(site))) ready.push_back(site);
    }
    return ready;
  }
  GuitarPick* SpawnBubble(engine::SceneObject& handle, int32_t tile) override {
    constexpr double kJustBuiltSeconds = 3;  // no sound for buildings finished while the player was away
    const TilePtr site = models_.Board.Get(TileCoordinates(tile));
    const auto now = base::offsetNow();
    if (site && (now - site->ConstructionTime).totalSeconds() < kJustBuiltSeconds) RaiseAudio("Knock");
    return TapMarkers::SpawnBubble(handle, tile);
  }

 private:
  void OnTapped(TileCoordinates tile) override { city_.HandlePop(tile); }
  GameboardViewCity& city_;
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeWrappedMarkers(const BoardModels& models, GameboardViewCity& city) {
  return std::make_unique<WrappedMarkers>(models, city);
}

}  // namespace game
