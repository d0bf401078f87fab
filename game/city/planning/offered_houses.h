// Houses that the city offers on free plots. The player accepts one with a tap, and it is built there a moment later.
// There are never more offers than the city may still build.
//
//   systems.OfferedHouses->Offer(tile, home, rotation, {}, OfferExpiry::Never);
#pragma once

#include <vector>

#include "game/city/board/city_session.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"

namespace game {

enum class OfferExpiry : uint8_t { OneMinute, Never };

class OfferedHouses {
 public:
  struct House {
    TileCoordinates tile;
    std::string id;
    ZoneType zone;
    int32_t rotation;
    base::OptText palette;
    OfferExpiry expiry;
    float ageSeconds = 0;                  // since it was offered, without visits
    std::optional<float> acceptedAt = {};  // `ageSeconds` at that moment
    float SecondsLeft() const;             // until the offer expires
  };

  OfferedHouses(const CitySession& session, GameboardModel& board, const LandSubdivisionSystem& land)
      : session_(session), board_(board), land_(land) {}
  ~OfferedHouses() { watchRoutine_.stop(); }

  // If the tile has an offer already, it stays, and `OfferExpiry::Never` applies to it from now on.
  void Offer(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation, const base::OptText& palette,
             OfferExpiry expiry);
  bool Accept(TileCoordinates tile);  // false if nothing is offered there
  bool IsOffered(TileCoordinates tile) const;
  base::OrderedMap<int32_t, std::string> OfferedIds() const;    // by tile
  const std::vector<House>& Houses() const { return houses_; }  // also those accepted, until they are built
  base::Event<TileCoordinates> Changed;                         // a house was added to these, or has left them

 private:
  engine::Routine watch();
  bool isFree(TileCoordinates tile) const;
  bool isOpen(const House& house) const;
  bool isSurplus(const House& house) const;
  bool hasEnded(const House& house) const;
  void build(const House& house) const;

  const CitySession& session_;
  GameboardModel& board_;
  const LandSubdivisionSystem& land_;
  std::vector<House> houses_;  // the oldest first
  engine::RoutineRef watchRoutine_;
};

}  // namespace game
