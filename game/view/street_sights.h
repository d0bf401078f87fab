// What finished projects have brought to the streets: a market, an avenue of lindens, a pig that keeps coins. Each
// takes some tiles of one straight street, and stays there as long as the street does. Flowers stand at every home.
#pragma once

#include <array>
#include <map>

#include "engine/scene/component.h"
#include "game/view/board_look.h"

namespace game {

class StreetSights final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Layers - 1;
  // On the pavements of a tile: along x the first is the one towards -z, along z the one towards -x.
  using Sides = std::array<engine::Ref<engine::SceneObject>, 2>;

  void attach(const BoardModels& models, engine::Ref<BoardLook> look);
  const Sides* At(TileCoordinates tile) const;  // none: only what every street has
  const engine::Ref<engine::SceneObject>* AtHome(const std::string& building) const;  // none: it has always been so
  std::vector<TileCoordinates> Of(const std::string& project) const;                  // where it is to be seen
  // The pavement that it has for itself, as `At` counts; none: both, or the homes. The other may be another project's.
  std::optional<size_t> SideOf(const std::string& project) const;
  base::Event<TileCoordinates> Changed;

  void onLateUpdate() override;

 private:
  struct Piece {  // of a straight street
    TileCoordinates tile;
    int32_t street;  // the same for all that one walks along without a turn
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
  std::vector<TileCoordinates> homes() const;  // that have got something
  void followPlayer();

  std::optional<BoardModels> models_;
  engine::Ref<BoardLook> look_;
  std::map<int32_t, Sides> shown_;
  std::map<std::string, engine::Ref<engine::SceneObject>> atHomes_;
  std::map<std::string, std::vector<TileCoordinates>> places_;
  std::map<std::string, size_t> sides_;
  base::Subscription ofPlayer_;
  bool changed_ = false;
};

}  // namespace game

template <>
struct base::Fields<game::StreetSights> {
  static constexpr std::span<const Entry> list{};
};
