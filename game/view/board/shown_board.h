// Shows the whole city of a bound board in the scene. It follows all changes of tiles by itself, from the next frame
// on:
//   ShownBoard shown = ShowBoard(systems);  // TileAt(shown.root.transform(), point) finds a tile
#pragma once

#include "game/view/board/gameboard_view_build.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/board/gameboard_view_empty.h"
#include "game/view/board/gameboard_view_merge.h"
#include "game/view/board/road_glow.h"
#include "game/view/board/shown_offers.h"
#include "game/view/board/street_sights.h"

namespace game {

struct ShownBoard {
  engine::SceneObject& root;  // destroy it to end the view; the systems must outlive it
  GameboardViewEmpty& land;
  GameboardViewCity& buildings;
  GameboardViewBuild& plan;
  GameboardViewMerge& merge;
  ShownOffers& offers;
  RoadGlow& glow;
  StreetSights& sights;

  // Plays the effect of that template; it removes itself.
  void ShowEffect(std::string_view path, const glm::vec3& position, const glm::vec3& size = glm::vec3(1)) const;
};

ShownBoard ShowBoard(const CitySystems& systems, engine::SceneObject* parent = nullptr);

}  // namespace game
