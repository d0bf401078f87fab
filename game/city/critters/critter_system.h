// Where the animals of a city may be, which of them comes, and to which park one flies. Who shows them hangs himself in
// as the view; without one nothing comes, and the books are kept all the same.
#pragma once

#include <glm/vec3.hpp>

#include "game/city/board/gameboard_model.h"

namespace game {

class Critter;
struct ProtoCritter;

class ICritterView {
 public:
  virtual ~ICritterView() = default;
  virtual bool CanSpawnWildernessCritters() const = 0;
  virtual Critter* ActiveBalloon() const = 0;
  virtual void SpawnWildernessCritter(const ProtoCritter& critter, TileCoordinates tile) = 0;
  virtual void SpawnParkCritter(const ProtoCritter& critter, TileCoordinates tile) = 0;
  virtual void SpawnHotAirBalloon(const ProtoCritter& balloon, TileCoordinates tile, bool usePresetColors) = 0;
  virtual void OnEmptyTileFilled(TileCoordinates tile) = 0;
  virtual void OnParkTileChanged(TileCoordinates tile) = 0;  // whoever lives there leaves
  virtual void OnInspect(std::optional<TileCoordinates> tile) = 0;
  virtual void OnZoopStart(const glm::vec3& park, float seconds) = 0;  // so long one flies there
  virtual void OnZoopComplete(Critter& critter) = 0;                   // it has reached its park
  virtual bool HoldsBalloon() const = 0;                               // it stays where it is meanwhile
  virtual void OnBalloonExit(Critter& balloon) = 0;
  virtual void ClearAllCritters() = 0;
};

class CritterSystem {
 public:
  CritterSystem(const IProtoDatabase& db, const GameboardModel& board) : db_(db), board_(board) {}

  // Who was away for long finds new animals.
  void OnGameboardInitialized(const base::OffsetDate& lastCityPlayedTime);
  void SetView(ICritterView* view);
  ICritterView* View() const { return view_; }

  void TrySpawnWildernessCritter();
  void SpawnParkCritter(const std::string& critterId, TileCoordinates tile);
  void SpawnHotAirBalloon(bool usePresetColors);
  base::Event<Critter&> BalloonSpawned;

  // The middle of the park to which a critter at this place flies: an empty one before all others, then the nearest.
  // `skipFullyUpgraded`: rather one that can still grow.
  std::optional<glm::vec3> FindPark(const glm::vec3& from, bool skipFullyUpgraded) const;
  bool HasEmptyPark() const { return !emptyParks_.empty(); }
  bool IsEmptyPark(TileCoordinates tile) const { return emptyParks_.contains(tile.index); }
  bool IsEmptyTile(TileCoordinates tile) const { return board_.empty.contains(tile.index); }
  bool HasWoods() const { return !board_.empty.empty(); }  // else no animal can come out of them
  const CityDimensions& Land() const { return board_.CityDimensions; }

  // ---- what happens on the board ----
  void UpdateFilledParks(TileCoordinates tile, bool isPark, bool isFilled);
  void CheckForHabitatLoss(TileCoordinates tile);
  void OnEmptyTileFilled(TileCoordinates tile);
  void ClearAllParks();
  void Clear();  // and the critters

 private:
  const ProtoCritter* any(int32_t type) const;  // by weight
  void welcome();

  const IProtoDatabase& db_;
  const GameboardModel& board_;
  ICritterView* view_ = nullptr;
  TileSet parks_, emptyParks_;
  int32_t returning_ = 0;  // animals that nobody can show yet
};

}  // namespace game
