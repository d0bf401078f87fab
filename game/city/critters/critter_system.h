// Decides where a city's animals may be, which of them appears, and to which park one flies. A view that can show them
// registers with `SetView`; without one no animals appear, but the list of parks is kept up to date.
#pragma once

#include <glm/vec3.hpp>

#include "game/city/board/gameboard_model.h"

namespace game {

class Critter;
enum class CritterType : int32_t;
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
  virtual void OnParkTileChanged(TileCoordinates tile) = 0;  // the animals there leave
  virtual void OnInspect(std::optional<TileCoordinates> tile) = 0;
  virtual void OnZoopStart(const glm::vec3& park, float seconds) = 0;  // `seconds`: duration of the flight
  virtual void OnZoopComplete(Critter& critter) = 0;                   // the critter has arrived in its park
  virtual bool HoldsBalloon() const = 0;                               // true: the balloon must not move
  virtual void OnBalloonExit(Critter& balloon) = 0;
  virtual void ClearAllCritters() = 0;
};

class CritterSystem {
 public:
  CritterSystem(const IProtoDatabase& db, const GameboardModel& board) : db_(db), board_(board) {}

  // After a long absence, several new animals appear.
  void OnGameboardInitialized(const base::OffsetDate& lastCityPlayedTime);
  void SetView(ICritterView* view);
  ICritterView* View() const { return view_; }

  // Random, in seconds.
  int32_t PauseBetweenAnimals() const;
  static int32_t PauseBetweenBalloons();
  static constexpr int32_t kMinBetweenBalloonsSeconds = 150, kMaxBetweenBalloonsSeconds = 300;

  void TrySpawnWildernessCritter();
  void SpawnParkCritter(const std::string& critterId, TileCoordinates tile);
  void SpawnHotAirBalloon(bool usePresetColors);
  base::Event<Critter&> BalloonSpawned;

  // Centre of the park to which a critter at `from` flies: an empty one if possible, otherwise the nearest.
  // `skipFullyUpgraded` prefers parks that can still grow.
  std::optional<glm::vec3> FindPark(const glm::vec3& from, bool skipFullyUpgraded) const;
  bool HasEmptyPark() const { return !emptyParks_.empty(); }
  bool IsPark(TileCoordinates tile) const { return parks_.contains(tile.index); }
  bool IsEmptyPark(TileCoordinates tile) const { return emptyParks_.contains(tile.index); }
  bool IsEmptyTile(TileCoordinates tile) const { return board_.empty.contains(tile.index); }
  bool IsInland(TileCoordinates tile) const;                    // not at the edge of the city's land
  bool HasWilderness() const { return !board_.empty.empty(); }  // animals come from plots without buildings
  const CityDimensions& Border() const { return board_.CityDimensions; }

  // ---- events of the board ----
  void UpdateFilledParks(TileCoordinates tile, bool isPark, bool isFilled);
  void CheckForHabitatLoss(TileCoordinates tile);
  void OnEmptyTileFilled(TileCoordinates tile);
  void ClearAllParks();
  void Clear();  // also removes the critters

 private:
  const ProtoCritter* pickRandomCritter(CritterType type) const;  // random, by weight
  void spawnReturning();

  const IProtoDatabase& db_;
  const GameboardModel& board_;
  ICritterView* view_ = nullptr;
  TileSet parks_, emptyParks_;
  int32_t returningCount_ = 0;  // animals that still wait for a view
};

}  // namespace game
