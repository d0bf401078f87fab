// Another player has been here and left something: a tap takes it, and says who it was.
#include "engine/scene/world.h"
#include "game/data/save/city_data.h"
#include "game/shell/model_root.h"
#include "game/social/players/player_name_cache.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/markers/collect_marker.h"
#include "game/view/markers/guitar_pick.h"
#include "game/view/markers/tap_target.h"

namespace game {

using engine::SceneObject;

namespace {

// A tap can arrive by two ways, through the TapTarget and through HandleClick. Both end in
// `acknowledge`, where `canTouch` lets only the first one through.
class VisitPicks final : public IBuildingPickType {
 public:
  explicit VisitPicks(GameboardModel& board) : board_(board) {}
  bool CanSpawn() const override { return !board_.visiting(); }
  std::vector<int32_t> GetTileIndices() const override {
    std::vector<int32_t> tiles;
    for (const auto& [tile, visits] : board_.VisitData.Items())
      if (visits && !visits->empty()) tiles.push_back(tile);
    return tiles;
  }
  void AttachDataController(SceneObject& handle) override {
    handle.add<TapTarget>().Tapped = [this, &handle] { acknowledge(handle); };
  }
  GuitarPick* SpawnPickVisual(SceneObject&) override { return &GuitarPick::Spawn("VisitGuitarPick"); }
  void UpdatePick(SceneObject& handle, int32_t tile) override {
    const auto* visits = board_.VisitData.Items().find(tile);
    if (!visits || !*visits || (*visits)->empty()) return;
    // Only the first visit in the list is shown. With visitors 7 and 9 on a tile, 9 has its turn
    // once 7 has left the list.
    const int64_t visitor = (*visits)->front().Visitor;
    auto& seen = seen_[&handle];
    // Only a new tile or visitor makes the marker touchable again. Resetting it at each update
    // would let the same visit be acknowledged twice while it is still in the list.
    if (seen.tile != tile || seen.visitor != visitor) seen = {tile, visitor, true};
  }
  bool HandleClick(SceneObject& handle) override {  // the building answers, too
    acknowledge(handle);
    return false;
  }

 private:
  struct Seen {
    int32_t tile = 0;
    int64_t visitor = 0;
    bool canTouch = false;
  };
  void acknowledge(SceneObject& handle) {
    const auto found = seen_.find(&handle);
    // Reads the flag and clears it in one step, so a second call for the same visit returns here.
    if (found == seen_.end() || !std::exchange(found->second.canTouch, false)) return;
    const ModelRoot& root = ModelRoot::Instance();
    const int64_t visitor = found->second.visitor;
    if (root.PlayerNameCache) {
      // The text hangs on an object of its own beside the handle, so it does not depend on the
      // handle, which may go once the visit is taken.
      SceneObject& anchor = engine::makeObject("flyoffAnchor", handle.parent());
      anchor.transform().setPosition(handle.transform().position());
      engine::destroyLater(&anchor, 3);
      SpawnFlyoff<FlyoffTextVisitor>("ui/flyoff_visitor", anchor)
          .Initialize("CityVisitorFlyoff", root.PlayerNameCache->GetPlayerName(visitor));
    }
    // Uses the tile and visitor remembered at the last update, not the list as it is now, so the
    // visit acknowledged is the one whose name was shown.
    CommitDetached(root.TransactionProcessor, std::make_shared<AcknowledgeVisit>(
                                                  board_.CityId.Value(), TileCoordinates(found->second.tile), visitor));
  }

  GameboardModel& board_;
  std::map<const SceneObject*, Seen> seen_;
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeVisitMarkers(GameboardModel& board) {
  return std::make_unique<VisitPicks>(board);
}

}  // namespace game
