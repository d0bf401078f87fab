#include "game/play/markers/sites_in_view.h"

#include <algorithm>
#include <utility>

#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/markers/screen_box.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board_look.h"
#include "game/view/gameboard_view_city.h"
#include "game/view/roof_height.h"

namespace game {

void SitesInView::Update(const BoardModels& models, const GameboardViewCity& city) {
  constexpr double kSeenSeconds = 2.5;  // seconds after completion
  constexpr float kMinSiteHeight = 0.8f;
  const UIContext& context = UIContext::Instance();
  if (!context.CityCamera || !context.UICamera || models.Board.IsVisiting()) return sites_.clear();
  const double now = engine::frameTime().now;
  for (const int32_t site : models.Board.constructing) sites_[site].until = now + kSeenSeconds;
  if (const auto& newest = city.GetNewest();
      newest && newest->paintedAt + kSeenSeconds > now) {  // merged buildings have no site
    const TileCoordinates home = models.Board.GetOriginTile(TileAt(city.transform(), newest->place));
    if (!models.Board.IsRoad(home)) sites_[home.index].until = newest->paintedAt + kSeenSeconds;
  }
  std::erase_if(sites_, [&](const auto& site) { return site.second.until < now; });
  for (auto& [tile, site] : sites_) {
    const TileCoordinates coordinates(tile);
    if (city.WaitsForTap(coordinates)) continue;  // it has its own bubble then
    const engine::Ref<engine::SceneObject> building(city.GetBuilding(coordinates));
    if (building != std::exchange(site.building, building)) site.roof = building ? HeightOfRoof(*building) : 0;
    site.place.Take(OverCity::Site,
                    ScreenBoxOf(models.ProtoDB, models.Board, coordinates, std::max(kMinSiteHeight, site.roof)));
  }
}

}  // namespace game
