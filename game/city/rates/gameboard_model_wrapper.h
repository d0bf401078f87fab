// The board as seen by one calculation, including changes that the player is only considering. Houses that the city
// offers don't count until they are built: the player is paid by these rates.
#pragma once

#include "game/city/board/footprint.h"
#include "game/city/board/gameboard_model.h"

namespace game {

class GameboardModelWrapper {
 public:
  GameboardModelWrapper(const IProtoDatabase& db, const GameboardModel& board) : db_(db), board_(board) {}

  using Changes = base::OrderedMap<int32_t, std::string>;  // building id by tile; empty: the building there is gone
  void Assume(const Changes& changes) {
    assumed_ = changes;
    Clear();
  }
  const Changes& Assumed() const { return assumed_; }

  struct Place {
    const ProtoBuilding* building = nullptr;
    Footprint ground;
  };
  Place Get(int32_t tileIndex) const;
  const std::vector<int32_t>& OutingTargets() const { return readBoard().outingTargets; }
  const std::vector<int32_t>& OutingSources() const { return readBoard().outingSources; }
  std::vector<int32_t> GetDeliveryTargets(int32_t targetTags) const;
  void Clear() { snapshot_.reset(); }  // the next call reads the board again

 private:
  struct BoardSnapshot {
    std::vector<int32_t> outingTargets, outingSources;
  };
  const BoardSnapshot& readBoard() const;
  std::vector<int32_t> withAssumed(const std::vector<int32_t>& builtTiles,
                                   const std::function<bool(const ProtoBuilding&)>& belongs) const;

  const IProtoDatabase& db_;
  const GameboardModel& board_;
  Changes assumed_;
  mutable std::optional<BoardSnapshot> snapshot_;
};

}  // namespace game
