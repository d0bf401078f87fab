#include "game/play/markers/sites_in_view.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <utility>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "game/city/board/footprint.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/building.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board_look.h"
#include "game/view/gameboard_view_city.h"
#include "game/view/roof_height.h"

namespace game {

// What a building hides of the picture, in the world of the interface.
static engine::Box onScreen(const BoardModels& models, TileCoordinates tile, float roof) {
  constexpr float kCore = 0.4f;  // of its footprint, to each side
  const UIContext& context = UIContext::Instance();
  const TilePtr held = models.board.Get(tile);
  const ProtoBuilding& building = ProtoBuilding::Find(models.db, held ? held->Id.value_or("") : "");
  const Footprint ground(building, held ? held->Rotation : 0);
  const glm::vec3 centre(static_cast<float>(tile.x) + ground.centreX(), 0,
                         static_cast<float>(tile.y) + ground.centreZ());
  const glm::vec2 reach = kCore * glm::vec2(ground.x, ground.z);
  glm::vec2 low(INFINITY), high(-INFINITY);
  for (const float height : {0.0f, roof}) {
    for (const glm::vec2 corner : {glm::vec2(-1, -1), {-1, 1}, {1, -1}, {1, 1}}) {
      const glm::vec3 screen =
          context.CityCamera->worldToScreen(centre + glm::vec3(corner.x * reach.x, height, corner.y * reach.y));
      const glm::vec2 at(context.UICamera->screenToWorld({screen.x, screen.y, 0}));
      low = glm::min(low, at), high = glm::max(high, at);
    }
  }
  return {low, high};
}

void SitesInView::keep(const BoardModels& models, const GameboardViewCity& city) {
  constexpr double kAdmired = 2.5;  // seconds, once it is built
  constexpr float kLeast = 0.8f;    // tiles: the height of a site
  const UIContext& context = UIContext::Instance();
  if (!context.CityCamera || !context.UICamera || models.board.visiting()) return sites_.clear();
  const double now = engine::frameTime().now;
  for (const int32_t site : models.board.constructing) sites_[site].until = now + kAdmired;
  if (const auto& newest = city.newest(); newest && newest->whole + kAdmired > now) {  // a merge has no site
    const TileCoordinates home = models.board.GetOriginTile(tileAt(city.transform(), newest->place));
    if (!models.board.IsRoad(home)) sites_[home.index].until = newest->whole + kAdmired;
  }
  std::erase_if(sites_, [&](const auto& site) { return site.second.until < now; });
  for (auto& [tile, site] : sites_) {
    const TileCoordinates place(tile);
    if (city.WaitsForHand(place)) continue;  // then it has a bubble of its own
    const engine::Ref<engine::SceneObject> stands(city.GetBuilding(place));
    if (stands != std::exchange(site.stands, stands)) site.roof = stands ? HeightOfRoof(*stands) : 0;
    site.place.take(OverCity::Site, onScreen(models, place, std::max(kLeast, site.roof)));
  }
}

}  // namespace game
