// Houses that the game offers on free plots. Each rotates slowly in white cardboard until the player taps it, and is
// then built there. An offer expires after a minute, unless it `stays`; and there are never more offers than the city
// may still build.
//
//   board.ghosts.Offer(tile, home, rotation, {}, true);
#pragma once

#include <vector>

#include "engine/scene/component.h"
#include "game/shell/bindable.h"
#include "game/view/board_look.h"

namespace game {

class GhostHouses final : public engine::Component {
 public:
  void Initialize(const BoardModels& models, engine::Ref<BoardLook> look);

  // If the tile has an offer already, this only updates `stays`.
  void Offer(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation, const base::OptText& palette,
             bool stays);
  bool AcceptOffer(TileCoordinates tile);  // false if nothing is offered there
  bool HasOfferAt(TileCoordinates tile) const { return find(tile) != nullptr; }
  template <class F>
  void ForEach(F&& visit) const {
    for (const Ghost& ghost : ghosts_) {
      if (ghost.object && !ghost.isTaken()) visit(ghost.tile, *ghost.object);
    }
  }

  base::Event<TileCoordinates> Changed;  // an offer has appeared or gone

  void onUpdate() override;

 private:
  struct Ghost {
    TileCoordinates tile;
    std::string id;
    ZoneType zone;
    int32_t rotation;
    base::OptText palette;
    bool stays;
    engine::Ref<engine::SceneObject> object, turning;
    float time = 0, takenAt = -1;
    bool isTaken() const { return takenAt >= 0; }
  };
  const Ghost* find(TileCoordinates tile) const;
  bool isFree(TileCoordinates tile) const;
  bool advance(Ghost& ghost, float seconds);
  void removeSurplus();
  void build(const Ghost& ghost) const;
  void trackTaken(const Ghost& ghost) const;

  std::optional<BoardModels> models_;
  engine::Ref<BoardLook> look_;
  std::vector<Ghost> ghosts_;  // the oldest first
};

}  // namespace game

AUTHORED(GhostHouses);
