// The happiness of each tile. Parks make homes happy along the roads around them; a blighted tile is never happy. The
// influence of each source grows or shrinks by one ring of tiles per step, so that players see it spread along the
// roads.
#pragma once

#include <memory>
#include <unordered_map>

#include "base/data/event.h"
#include "engine/scene/routine.h"
#include "game/city/board/tile_getter.h"

namespace game {

class GameboardModel;
class HappinessInfluence;
struct CitySession;

class HappinessSystem {
 public:
  HappinessSystem(const CitySession& session, GameboardModel& board);
  ~HappinessSystem();

  void Reset();
  // Recomputes the effect of all sources at once.
  void FloodHappiness();
  // Recomputes only the sources that reach a changed tile, step by step over the next seconds.
  void FloodHappiness(TileCoordinates changed);
  bool IsWorking() const { return isFlooding_; }

  int32_t GetHappiness(int32_t tileIndex) const;
  int32_t GetHappinessWithout(const TileSet& buildings, int32_t tileIndex) const;  // as if these were demolished
  bool IsBlighted(int32_t tileIndex) const { return factoriesByTile_.contains(tileIndex); }
  base::OrderedMap<int32_t, int32_t> GetCoords(TileCoordinates source) const;
  base::OrderedMap<int32_t, int32_t> GetAllCoords() const;  // highest strength of any park by tile

  // ---- for external callers ----
  int32_t GetParkEffectiveness(TileCoordinates park) const;  // how many homes it reaches
  const TileSet* GetHappinessSet(int32_t tileIndex) const;   // park tiles that reach it; null if there are none
  // Shows the sum over these homes as the city's happiness.
  void RecalculateTotalHappiness(const TileSet& homes) const;

  // Only for buildings affected by happiness. OnHappinessChanged: tile, new happiness. HeartBlip: tile, true for an
  // increase.
  base::Event<int32_t, int32_t> OnHappinessChanged;
  base::Event<int32_t, bool> HeartBlip;

 private:
  using SourcesByTile = std::unordered_map<int32_t, TileSet>;

  engine::Routine flood();
  void startInfluence(int32_t tileIndex);
  void setReached(SourcesByTile& sources, int32_t source, int32_t tileIndex, bool isReached);
  void updateHappiness(int32_t tileIndex);
  void spreadOneStep();
  void countHome(int32_t tileIndex);
  int32_t computeHappiness(int32_t tileIndex, const TileSet& without = {}) const;

  const CitySession& session_;
  GameboardModel& board_;
  SourcesByTile parksByTile_, factoriesByTile_;
  std::unordered_map<int32_t, int32_t> reportedHappiness_;
  base::OrderedMap<int32_t, std::unique_ptr<HappinessInfluence>> influences_;
  TileSet spreadingSources_;
  std::unordered_map<int32_t, int32_t> countedHappiness_;  // happiness included in `total_`, by home
  int32_t total_ = 0;
  bool suppressesOutings_ = false;  // no outings while a city's first happiness is computed
  bool isFlooding_ = false;
  engine::RoutineRef floodRoutine_;
};

}  // namespace game
