// Which tiles can be reached over the roads from a place, and by which way. The answers are kept until a road changes.
//
//   if (const RouteMapPtr routes = routing.FindAllRoutes(home)) {        // else ask again in a later frame
//     const RoutingCoord* shop = RoutingSystem::SelectTarget(*routes, shops, random.Next());
//     if (shop) walk(shop->Walk());
//   }
#pragma once

#include <deque>
#include <functional>
#include <unordered_map>

#include "game/city/board/board_tiles.h"
#include "game/city/board/city_session.h"

namespace game {

struct RoutingCoord {
  const RoutingCoord* parent = nullptr;  // where one comes from; none at the start
  int32_t coord = 0;
  int32_t distance = 0;             // in steps
  int32_t neighborFromParent = -1;  // the direction of the last step; -1 at the start and for a step over a corner

  std::vector<TileCoordinates> Walk() const;  // from the start to here
};

class RouteMap {
 public:
  const RoutingCoord* find(int32_t tile) const;
  bool contains(int32_t tile) const { return find(tile) != nullptr; }
  size_t size() const { return steps_.size(); }

 private:
  friend class RoutingSystem;
  std::vector<RoutingCoord> steps_;  // one for each tile that was reached; parents point into it
  // The places of the tiles in there, one more than they are, within a rectangle of the board; 0: not reached.
  std::vector<uint16_t> places_;
  int32_t minX_ = 0, minY_ = 0, sizeX_ = 0, sizeY_ = 0;
};
// Stays whole as long as somebody holds it, also when a road has changed meanwhile.
using RouteMapPtr = std::shared_ptr<const RouteMap>;

using RouteValidation = std::function<bool(int32_t source, int32_t check, const TileData& data)>;
using ScaledDistances = std::unordered_map<int32_t, int32_t>;  // in place of those of the map

class RoutingSystem {
 public:
  RoutingSystem(const CitySession& session, const BoardTiles& board)
      : db_(session.ProtoDB), board_(board), session_(session) {}
  ~RoutingSystem() { loop_.stop(); }

  RouteMapPtr Route(int32_t source);  // now, whatever it costs
  // Null while the search still waits for its turn: one runs each frame.
  RouteMapPtr FindAllRoutes(int32_t source);
  void Enqueue(int32_t source);
  void ClearRoutes();
  void Forget(int32_t source) { routes_.erase(source); }  // no way leads out of open land; now something stands there

  // ---- choosing among targets ----
  // Those that are built and no open land, and pass the test.
  std::vector<int32_t> FindValidTargets(int32_t source, const std::vector<int32_t>& targets,
                                        const RouteValidation& test = {}, bool allowEmptyTargets = false) const;
  static RouteValidation Reachable(RouteMapPtr routes);
  static RouteValidation Reachable(RouteMapPtr routes, int32_t maxDistance);  // further than next door

  // Near targets weigh more; those next door and the source itself nothing.
  static int32_t RouteWeight(int32_t length) { return 10000 / length; }
  static int32_t GetTotalWeight(const RouteMap& routes, const std::vector<int32_t>& targets,
                                const ScaledDistances* scaled = nullptr);
  static constexpr int32_t kDraws = 1 << 24;  // `random` is below it
  static const RoutingCoord* SelectTarget(const RouteMap& routes, const std::vector<int32_t>& targets, int32_t random,
                                          const ScaledDistances* scaled = nullptr);
  using PerTarget = std::function<void(int32_t tile, const RoutingCoord& way, float share)>;
  static void ForEachTarget(const RouteMap& routes, const std::vector<int32_t>& targets, const PerTarget& callback,
                            const ScaledDistances* scaled = nullptr);

 private:
  static engine::Routine loop(RoutingSystem* self);
  RouteMapPtr search(int32_t source);
  RouteMapPtr collected();

  const IProtoDatabase& db_;
  const BoardTiles& board_;
  const CitySession& session_;
  std::unordered_map<int32_t, RouteMapPtr> routes_;
  // Of the search that is under way: kept, so that the next one needs no new memory.
  struct Step {
    int32_t coord, parent, distance, direction;  // the parent by its place in `steps_`
  };
  std::vector<Step> steps_;
  std::vector<std::vector<int32_t>> byCost_;
  std::vector<int32_t> reached_;    // places in `steps_`, in the order in which they were reached
  std::vector<int32_t> reachedAt_;  // by tile: one more than the place in `reached_`
  std::deque<int32_t> queue_;
  TileSet queued_;
  bool running_ = false;
  engine::RoutineRef loop_;
};

}  // namespace game
