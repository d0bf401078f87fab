// How happy each tile is. Parks make the homes happy that their visitors pass; a blighted tile is never happy. The
// effect of each source is a spell that grows or shrinks by one ring of tiles a step, so that one sees it travel along
// the roads.
#pragma once

#include <unordered_map>

#include "game/city/board/gameboard_model.h"

namespace game {

class HappinessSystem;

// What one source tile does to the others.
class HappinessSpell {
 public:
  HappinessSpell(TileCoordinates source, HappinessSystem& system) : source(source), system(system) {}
  virtual ~HappinessSpell() = default;

  virtual bool Update() = 0;                              // one step; false when it has changed nothing and may rest
  virtual int32_t GetEffectiveness() const { return 0; }  // how many homes it reaches
  virtual base::OrderedMap<int32_t, int32_t> GetCoords() const { return {}; }  // strength by tile
  virtual bool Stands() const = 0;                                             // the source is still there
  virtual int32_t Reach() const = 0;                                           // in tiles, to each side
  bool Done() const { return done; }                                           // once it rests it is no longer needed

  const TileCoordinates source;

 protected:
  HappinessSystem& system;
  bool done = false;
};

class HappinessSystem {
 public:
  HappinessSystem(const CitySession& session, GameboardModel& board)
      : db(session.ProtoDB), board(board), session_(session) {}
  ~HappinessSystem() { flood_.stop(); }

  void Reset();
  // Lets every source act again on the board as it is, at once.
  void FloodHappiness();
  // The same for those that reach a changed tile, step by step over the coming seconds.
  void FloodHappiness(TileCoordinates changed);
  bool IsWorking() const { return flooding_; }

  int32_t GetHappiness(int32_t tile) const;
  int32_t GetParkEffectiveness(TileCoordinates park) const;
  bool IsBlighted(int32_t tile) const { return blight_.contains(tile); }
  const TileSet* GetHappinessSet(int32_t tile) const;  // the tiles of parks that reach it; none: no park does
  base::OrderedMap<int32_t, int32_t> GetCoords(TileCoordinates source) const;
  base::OrderedMap<int32_t, int32_t> GetAllCoords() const;  // of all parks, the strongest on each tile

  // Of buildings that care: the tile, and how happy it is now. HeartBlip: one more, or one less.
  base::Event<int32_t, int32_t> OnHappinessChanged;
  base::Event<int32_t, bool> HeartBlip;

  // ---- for the spells ----
  void UpdateReportedHappiness(TileCoordinates source, int32_t tile, std::optional<bool> happy,
                               std::optional<bool> blighted);
  const IProtoDatabase& db;
  GameboardModel& board;

 private:
  engine::Routine flood();
  void cast(int32_t tile);
  void step();
  void countHome(int32_t tile);
  int32_t count(int32_t tile) const;

  const CitySession& session_;
  std::unordered_map<int32_t, TileSet> happiness_, blight_;  // by which sources
  std::unordered_map<int32_t, int32_t> reported_;
  base::OrderedMap<int32_t, std::unique_ptr<HappinessSpell>> spells_;
  TileSet casting_;
  std::unordered_map<int32_t, int32_t> counted_;  // in the city's total, by home
  int32_t total_ = 0;
  bool quiet_ = false;  // the city has just come on show: nobody sets out for that
  bool flooding_ = false;
  engine::RoutineRef flood_;
};

}  // namespace game
