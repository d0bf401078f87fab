// A finished building is still wrapped: shows a parcel, and a tap unwraps it.
#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_markers.h"
#include "game/shell/sound.h"
#include "game/view/board/gameboard_view_city.h"

namespace game {

namespace {

// GetTiles picks the sites that the view holds back for a tap; the tap arrives through TapMarkers
// and OnTapped hands the tile back to the view. No list is kept here, so the answer follows the
// board and the view at the time of asking.
class WrappedMarkers final : public TapMarkers {
 public:
  explicit WrappedMarkers(const MarkerContext& context)
      : TapMarkers(context, "WrappedGuitarPick"), view_(context.view) {}

  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> ready;
    for (const int32_t site : systems_.GameboardModel->constructing) {
      if (view_.WaitsForTap(TileCoordinates(site))) ready.push_back(site);
    }
    return ready;
  }
  GuitarPick* SpawnBubble(engine::SceneObject& anchor, int32_t tileIndex) override {
    constexpr double kJustBuiltSeconds = 3;  // no sound for buildings finished while the player was away
    const TilePtr site = systems_.GameboardModel->Get(TileCoordinates(tileIndex));
    const auto now = base::offsetNow();
    // A building finished 2 s ago knocks; after 3 s or more, or with no building on the tile, the
    // bubble comes silently.
    if (site && (now - site->ConstructionTime).totalSeconds() < kJustBuiltSeconds) RaiseAudio("Knock");
    return TapMarkers::SpawnBubble(anchor, tileIndex);
  }

 private:
  void OnTapped(TileCoordinates tile) override { view_.HandlePop(tile); }
  // A reference, so the view has to outlive the markers.
  GameboardViewCity& view_;
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeWrappedMarkers(const MarkerContext& context) {
  return std::make_unique<WrappedMarkers>(context);
}

}  // namespace game
