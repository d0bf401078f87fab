/*
 * Keeps building sites by tile index and claims a box on the interface for them. An update first
 * adds or renews entries, then drops the expired ones, and only then measures and claims, so that
 * nothing is claimed for a site whose time has run out.
 */
#include "game/play/markers/sites_in_view.h"

#include <algorithm>
#include <utility>

#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/play/markers/screen_box.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_look.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/buildings/roof_height.h"

namespace game {

void SitesInView::Update(const CitySystems& systems, const GameboardViewCity& view) {
  constexpr double kSeenSeconds = 2.5;  // seconds after completion
  constexpr float kMinSiteHeight = 0.8f;
  const UIContext& context = UIContext::Instance();
  const GameboardModel& board = *systems.GameboardModel;
  if (!context.CityCamera || !context.UICamera || board.IsVisiting()) return sites_.clear();
  const double now = engine::frameTime().now;
  // Renewed while construction lasts: a site last listed at 10.0 s is kept until 12.5 s.
  for (const int32_t site : board.constructing) sites_[site].until = now + kSeenSeconds;
  if (const auto& newest = view.GetNewest(); newest && newest->bubbles == GameboardViewCity::Bubbles::StayAway &&
                                             newest->paintedAt + kSeenSeconds > now) {  // merged buildings have no site
    const TileCoordinates home = board.GetOriginTile(TileAt(view.transform(), newest->place));
    if (!board.IsRoad(home)) sites_[home.index].until = newest->paintedAt + kSeenSeconds;
  }
  std::erase_if(sites_, [&](const auto& site) { return site.second.until < now; });
  for (auto& [tileIndex, site] : sites_) {
    const TileCoordinates coordinates(tileIndex);
    if (view.WaitsForTap(coordinates)) continue;  // it has its own bubble then
    const engine::Ref<engine::SceneObject> object(view.GetBuilding(coordinates));
    // The exchange stores the current object and yields the former one, so the roof is measured
    // again when the building is replaced. Without an object the height is 0 and the minimum below
    // applies.
    if (object != std::exchange(site.object, object)) site.roofHeight = object ? HeightOfRoof(*object) : 0;
    site.place.Take(OverlayKind::Site, ScreenBoxOf(board, coordinates, std::max(kMinSiteHeight, site.roofHeight)));
  }
}

}  // namespace game
