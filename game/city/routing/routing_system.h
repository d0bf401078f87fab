// Finds all tiles that can be reached by road from a place, and the routes to them. The results are kept until a road
// changes.
//
//   if (const RouteMapPtr routes = routing.FindAllRoutes(home)) {        // else ask again in a later frame
//     const RoutingCoord* shop = RoutingSystem::SelectTarget(*routes, shops, sim.Random(RoutingSystem::kRandomRange));
//     if (shop) walk(shop->Walk());
//   }
#pragma once

#include <deque>
#include <functional>
#include <unordered_map>

#include "base/data/hold.h"
#include "game/city/board/board_tiles.h"
#include "game/city/board/city_session.h"
#include "game/city/routing/frame_steps.h"

namespace game {

struct RoutingCoord {
  const RoutingCoord* parent = nullptr;  // the previous tile; null at the start
  int32_t coord = 0;
  int32_t distance = 0;             // in steps
  int32_t neighborFromParent = -1;  // direction of the last step; -1 at the start and after a diagonal step

  std::vector<TileCoordinates> Walk() const;  // from the start to here
};

class RouteMap {
 public:
  const RoutingCoord* find(int32_t tileIndex) const;
  bool contains(int32_t tileIndex) const { return find(tileIndex) != nullptr; }
  size_t size() const { return steps_.size(); }

 private:
  friend class RoutingSystem;
  std::vector<RoutingCoord> steps_;  // one for each reached tile; `parent` points into this list
  // For each tile of a rectangle of the board, its index in `steps_` plus 1; 0 if not reached.
  std::vector<uint16_t> stepNumbers_;
  int32_t minX_ = 0, minY_ = 0, sizeX_ = 0, sizeY_ = 0;
};
// Stays valid while it is held, even after a road has changed.
using RouteMapPtr = std::shared_ptr<const RouteMap>;

using RouteValidation = std::function<bool(int32_t source, int32_t target, const TileData& data)>;
using ScaledDistances = std::unordered_map<int32_t, int32_t>;  // distances by tile that replace the map's own

class RoutingSystem {
 public:
  RoutingSystem(const CitySession& session, const BoardTiles& board)
      : db_(session.ProtoDB), board_(board), session_(session) {}
  ~RoutingSystem() { searchRoutine_.stop(); }

  RouteMapPtr Route(int32_t source);                                     // searches at once, however long it takes
  RouteMapPtr RouteIfBuilt(int32_t plot) { return search(plot, true); }  // for open land; not kept
  // Null until the search is done; only a few run per frame.
  RouteMapPtr FindAllRoutes(int32_t source);
  [[nodiscard]] base::Hold SearchAtOnce() { return searchesAtOnce_.take(); }  // while it lives, no search waits
  void Enqueue(int32_t source);
  void ClearRoutes();
  // Call when open land is built on, as its stored result has no routes.
  void Forget(int32_t source) { routes_.erase(source); }

  // ---- choosing among targets ----
  // Returns the targets that are finished, not open land, and pass the test.
  std::vector<int32_t> FindValidTargets(int32_t source, const std::vector<int32_t>& targets,
                                        const RouteValidation& test = {}, bool allowEmptyTargets = false) const;
  static RouteValidation Reachable(RouteMapPtr routes);
  static RouteValidation Reachable(RouteMapPtr routes, int32_t maxDistance);  // excludes direct neighbours

  // Near targets have a higher weight; the source and its direct neighbours have none.
  static int32_t RouteWeight(int32_t length) { return 10000 / length; }
  static int32_t GetTotalWeight(const RouteMap& routes, const std::vector<int32_t>& targets,
                                const ScaledDistances* scaled = nullptr);
  static constexpr int32_t kRandomRange = 1 << 24;  // pass `SelectTarget` a random number from 0 to below this
  static const RoutingCoord* SelectTarget(const RouteMap& routes, const std::vector<int32_t>& targets, int32_t random,
                                          const ScaledDistances* scaled = nullptr);
  using PerTarget = std::function<void(int32_t tileIndex, const RoutingCoord& route, float share)>;
  static void ForEachTarget(const RouteMap& routes, const std::vector<int32_t>& targets, const PerTarget& callback,
                            const ScaledDistances* scaled = nullptr);

 private:
  engine::Routine searchQueuedSources();
  RouteMapPtr search(int32_t source, bool isBuilt = false);
  RouteMapPtr makeRouteMap();

  const IProtoDatabase& db_;
  const BoardTiles& board_;
  const CitySession& session_;
  std::unordered_map<int32_t, RouteMapPtr> routes_;
  // State of the current search, kept to reuse its memory.
  struct Step {
    int32_t coord, parent, distance, direction;  // `parent` is an index in `steps_`
  };
  std::vector<Step> steps_;
  std::vector<std::vector<int32_t>> stepsByCost_;
  std::vector<int32_t> reached_;         // indices in `steps_`, in the order reached
  std::vector<int32_t> reachedNumbers_;  // by tile: index in `reached_` plus 1
  std::deque<int32_t> sourceQueue_;
  TileSet queuedSources_;
  bool isSearching_ = false;
  FrameSteps searchSteps_;
  base::HoldCounter searchesAtOnce_;
  engine::RoutineRef searchRoutine_;
};

}  // namespace game
