// Land that is locked until the city has grown, area by area. Signs stand on the areas that may be unlocked next. Names
// that others know call an area a `Subdivision`.
#pragma once

#include "game/city/board/gameboard_model.h"

namespace game {

enum class SubdivisionVisualUpdate : int32_t { AddBorder, EnlargeScale };

class LandSubdivisionSystem {
 public:
  LandSubdivisionSystem(const CitySession& session, const GameboardModel& board)
      : db_(session.ProtoDB), board_(board), session_(session) {}

  void OnGameboardInitialized();
  void OnSubdivisionUnlocked(const std::string& subdivisionId);
  // Call when the player taps a sign. Unlocks the area if the city's score is high enough. Success and failure both
  // count in the statistics.
  bool TryUnlockSubdivision(TileCoordinates sign);
  void OnInspect(TileCoordinates sign, bool isInspected);  // the player's finger starts or stops resting on it

  base::OptText GetSubdivisionId(int32_t tileIndex) const;
  const ProtoSubdivision* GetSubdivision(int32_t tileIndex) const;
  const ProtoSubdivision* GetSubdivision(std::string_view id) const;
  std::vector<const ProtoSubdivision*> GetActiveSignSubdivisions() const;  // premium areas excluded
  bool IsCoordInSubdivision(int32_t tileIndex, const base::OptText& areaId) const {
    return GetSubdivisionId(tileIndex) == areaId;
  }
  const ProtoSubdivision* NextArea() const;  // the cheapest locked area that a city score opens; null if all are open
  bool IsUnlocked(int32_t tileIndex) const;
  bool HasSign(const ProtoSubdivision& area) const { return IsActiveSign(signOf(area)); }
  bool IsActiveSign(int32_t tileIndex) const {
    return activeSigns_.contains(tileIndex) || activePremiumSigns_.contains(tileIndex);
  }
  std::optional<int32_t> GetReadySign(int32_t tileIndex) const;  // the sign of the tile's area, if its score is reached
  bool IsClosestUnlock(int32_t tileIndex) const { return tileIndex == nextUnlockSign_; }

  base::Event<const std::string&> SubdivisionUnlock;
  // The land of the inspected area; false when the inspection ends.
  base::Event<const std::vector<ProtoTileCoordinate>&, bool> OnSubdivisionInspect;
  base::Event<TileCoordinates> SubdivisionVisualRefresh;  // a sign has appeared here
  base::Event<const std::vector<ProtoTileCoordinate>&, SubdivisionVisualUpdate> SubdivisionVisualChange;

 private:
  using Areas = std::vector<const ProtoSubdivision*>;
  const std::vector<ProtoSubdivision>& areas() const;
  const CityData* ownCity() const;
  Areas lockedAreas(SubdivisionType type) const;  // locked areas of that type, the cheapest first
  void updateSigns();
  static int32_t signOf(const ProtoSubdivision& area);

  const IProtoDatabase& db_;
  const GameboardModel& board_;
  const CitySession& session_;
  base::OrderedMap<int32_t, std::string> areaByTile_;
  TileSet activeSigns_, activePremiumSigns_;
  int32_t nextUnlockSign_ = 0;
  base::Subscription unlockSubscription_;
};

}  // namespace game
