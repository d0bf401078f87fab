// The happiness of each tile. Parks make homes happy along the roads around them; a blighted tile is never happy. The
// influence of each source grows or shrinks by one ring of tiles per step, so that players see it spread along the
// roads.
#pragma once

#include <unordered_map>

#include "game/city/board/gameboard_model.h"

namespace game {

class HappinessSystem;

// The effect of one source tile on others.
class HappinessInfluence {
 public:
  HappinessInfluence(TileCoordinates source, HappinessSystem& system) : source(source), system(system) {}
  virtual ~HappinessInfluence() = default;

  virtual bool Update() = 0;                              // runs one step; false if nothing has changed
  virtual int32_t GetEffectiveness() const { return 0; }  // how many homes it reaches
  virtual base::OrderedMap<int32_t, int32_t> GetCoords() const { return {}; }  // strength by tile
  virtual bool SourceExists() const = 0;                                       // true while the source exists
  virtual int32_t Reach() const = 0;                                           // tiles to each side
  // If true, remove the influence after the next `Update` that changes nothing.
  bool IsObsolete() const { return isObsolete; }

  const TileCoordinates source;

 protected:
  HappinessSystem& system;
  bool isObsolete = false;
};

class HappinessSystem {
 public:
  HappinessSystem(const CitySession& session, GameboardModel& board)
      : db(session.ProtoDB), board(board), session_(session) {}
  ~HappinessSystem() { flood_.stop(); }

  void Reset();
  // Recomputes the effect of all sources at once.
  void FloodHappiness();
  // Recomputes only the sources that reach a changed tile, step by step over the next seconds.
  void FloodHappiness(TileCoordinates changed);
  bool IsWorking() const { return isFlooding_; }

  int32_t GetHappiness(int32_t tile) const;
  int32_t GetHappinessWithout(const TileSet& buildings, int32_t tile) const;  // as if these were demolished
  int32_t GetParkEffectiveness(TileCoordinates park) const;
  bool IsBlighted(int32_t tile) const { return factoriesByTile_.contains(tile); }
  const TileSet* GetHappinessSet(int32_t tile) const;  // park tiles that reach it; null if there are none
  base::OrderedMap<int32_t, int32_t> GetCoords(TileCoordinates source) const;
  base::OrderedMap<int32_t, int32_t> GetAllCoords() const;  // highest strength of any park by tile

  // Only for buildings affected by happiness. OnHappinessChanged: tile, new happiness. HeartBlip: tile, true for an
  // increase.
  base::Event<int32_t, int32_t> OnHappinessChanged;
  base::Event<int32_t, bool> HeartBlip;

  // ---- for the influences ----
  void UpdateReportedHappiness(TileCoordinates source, int32_t tile, std::optional<bool> happy,
                               std::optional<bool> blighted);
  const IProtoDatabase& db;
  GameboardModel& board;

 private:
  engine::Routine flood();
  void startInfluence(int32_t tile);
  void step();
  void countHome(int32_t tile);
  int32_t computeHappiness(int32_t tile, const TileSet& without = {}) const;

  const CitySession& session_;
  std::unordered_map<int32_t, TileSet> parksByTile_, factoriesByTile_;  // sources by tile
  std::unordered_map<int32_t, int32_t> reportedHappiness_;
  base::OrderedMap<int32_t, std::unique_ptr<HappinessInfluence>> influences_;
  TileSet spreading_;
  std::unordered_map<int32_t, int32_t> countedHappiness_;  // happiness included in `total_`, by home
  int32_t total_ = 0;
  bool suppressesOutings_ = false;  // no outings while a city's first happiness is computed
  bool isFlooding_ = false;
  engine::RoutineRef flood_;
};

}  // namespace game
