// The decorations that finished projects add to the streets: a market, an avenue of lindens, a pig that holds coins.
// Each occupies some tiles of a straight street, and stays as long as the street exists. Flowers are added to every
// home.
#pragma once

#include <array>
#include <map>

#include "engine/scene/component.h"
#include "game/city/city_systems.h"
#include "game/shell/bindable.h"
#include "game/view/board/board_look.h"

namespace game {

class StreetSights final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Layers - 1;
  // The decorations on a tile's two pavements. On a street along x the first is towards -z, along z towards -x.
  using Sides = std::array<engine::Ref<engine::SceneObject>, 2>;

  void Initialize(const CitySystems& systems, engine::Ref<BoardLook> look);
  const Sides* At(TileCoordinates tile) const;  // null: only the usual street objects
  const engine::Ref<engine::SceneObject>* AtHome(const std::string& buildingId) const;  // null: no decoration
  std::vector<TileCoordinates> TilesOf(const std::string& project) const;               // tiles where it is visible
  // The pavement that it occupies, as an index for `At`. Null if it uses both, or decorates homes. The other pavement
  // may belong to another project.
  std::optional<size_t> SideOf(const std::string& project) const;
  base::Event<TileCoordinates> Changed;

  void onLateUpdate() override;

 private:
  struct Piece {  // one tile of a straight street
    TileCoordinates tile;
    int32_t street;  // the same for all tiles connected in a straight line
  };
  struct Place {
    std::vector<const Piece*> pieces;
    size_t side = 0;
  };
  std::vector<Piece> pieces() const;
  Place placeFor(const StreetSight& sight, const std::vector<Piece>& pieces) const;
  bool isFree(const Piece& piece, const StreetSight& sight, size_t side) const;
  void arrange();
  void arrangeHomes(const StreetSight& sight);
  std::vector<TileCoordinates> homes() const;  // those with a decoration
  void followPlayer();

  const CitySystems* systems_ = nullptr;
  engine::Ref<BoardLook> look_;
  std::map<int32_t, Sides> sidesByTile_;
  std::map<std::string, engine::Ref<engine::SceneObject>> homeSights_;
  std::map<std::string, std::vector<TileCoordinates>> tilesByProject_;
  std::map<std::string, size_t> sideByProject_;
  base::Subscription progressSubscription_;
  bool isOutdated_ = false;
};

}  // namespace game

AUTHORED(StreetSights);
