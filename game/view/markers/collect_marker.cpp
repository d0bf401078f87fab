/*
 * Puts markers over the buildings with the most to collect and pays out when one is tapped.
 * BuildingCollectPicks ranks the tiles and gives each handle a data controller, which looks up
 * what waits on its tile; the view model takes its icon from that. A tap, on the handle or through
 * the pick type, ends in the controller's HandleClick, which starts the visuals, removes the
 * marker and commits the transaction.
 */
#include "game/view/markers/collect_marker.h"

#include "base/tasks/clock.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/roles.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/reward_run.h"
#include "game/view/markers/guitar_pick.h"

namespace game {

using engine::SceneObject;

namespace {

constexpr size_t kMost = 6;  // at once, the richest first: more would hide the city
constexpr const char* kTemplate = "BuildingCollectGuitarPick";

using Waiting = std::shared_ptr<ObservableDictionary<std::string, int32_t>>;

}  // namespace

// Stands on the marker's handle and knows what waits.
class BuildingCollectDataController final : public engine::Component, public engine::IClickHandler {
 public:
  void SetData(GameboardModel& board, int32_t tile) {
    board_ = &board;
    tile_ = tile;
  }
  // The id with the largest amount; among equals the first one wins. Empty if nothing waits or no
  // board is set.
  std::string richest() const {
    const auto* acc = waiting();
    std::string best;
    int32_t most = 0;
    for (const auto& [id, amount] : acc ? (*acc)->Items() : base::OrderedMap<std::string, int32_t>()) {
      if (amount > most) best = id, most = amount;
    }
    return best;
  }

  void OnPointerClicked(engine::PointerEvent&) override { HandleClick(); }
  bool HandleClick() {
    const auto* acc = waiting();
    // Reports the tap as handled even if there is nothing to do. The flag is not reset here, so
    // one controller collects at most once.
    if (!acc || (*acc)->Items().empty() || collecting_) return true;
    collecting_ = true;
    RaiseAudio("BuildingCoinTap");
    // The counters stand still until the icons have landed; the save has everything at once.
    const auto run = std::make_shared<DooberWorker>((*acc)->Items());
    const engine::Ref<SceneObject> from(&object());
    const int32_t coins = (*acc)->Items().valueOr(PlayerBlob::Inventory_Gold_ID, 0);
    // The flyoff names just the gold; other items are shown by their icons alone.
    if (coins > 0) SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", object()).Initialize("CarTapFlyoff_Coin", coins);
    run->Run([from](const std::string&) { return from.get(); }, {}, {});
    GuitarPick::Kill(object());
    // The empty callback below shares this hold, so gold accumulation stays paused for as long as
    // the callback exists, not just until this function returns.
    const auto paused = std::make_shared<base::Hold>(board_->PauseGoldAccumulation());
    CommitDetached(ModelRoot::Instance().TransactionProcessor,
                   std::make_shared<CollectTapToCollectCurrency>(board_->CityId.Value(), TileCoordinates(tile_),
                                                                 base::OffsetDate::utc(base::utcNow())),
                   [paused] {});
    return true;
  }

 private:
  // Looked up anew for each use, so the amounts are current. Null before SetData or when the tile
  // has no entry.
  const Waiting* waiting() const { return board_ ? board_->TapToCollectData.TryGetValue(tile_) : nullptr; }
  GameboardModel* board_ = nullptr;
  int32_t tile_ = 0;
  bool collecting_ = false;
};

class BuildingCollectViewModel final : public ViewModelBase {
 public:
  void show(const BuildingCollectDataController& data) {
    const auto* item = ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoCityItem>(data.richest());
    // An id that is not a ProtoCityItem gets the coin icon. The property name has to match the one
    // given to BINDABLE below.
    SetProperty(icon_, item ? item->Icon : std::string("coin"), "GetIcon");
  }
  std::string GetIcon() const { return icon_; }

 private:
  std::string icon_ = "coin";
};

namespace {

class BuildingCollectPicks final : public IBuildingPickType {
 public:
  explicit BuildingCollectPicks(GameboardModel& board) : board_(board) {}

  // No markers in a city that is merely being visited.
  bool CanSpawn() const override { return !board_.visiting(); }

  std::vector<int32_t> GetTileIndices() const override {
    std::vector<std::pair<int32_t, int32_t>> rich;
    for (const auto& [tile, waiting] : board_.TapToCollectData) {
      int32_t sum = 0;
      // Adds up amounts of different items as if they were worth the same.
      for (const auto& [id, amount] : waiting->Items()) sum += amount;
      // The sum is negated so that an ascending sort puts the richest first: 50 on tile 3 comes
      // before 20 on tile 1. Equal sums go by the lower tile.
      if (sum > 0) rich.emplace_back(-sum, tile);
    }
    std::ranges::sort(rich);
    std::vector<int32_t> tiles;
    for (const auto& [sum, tile] : rich) {
      if (tiles.size() < kMost) tiles.push_back(tile);
    }
    return tiles;
  }

  void AttachDataController(SceneObject& handle) override { handle.add<BuildingCollectDataController>(); }

  GuitarPick* SpawnPickVisual(SceneObject& handle) override {
    const auto* data = handle.get<BuildingCollectDataController>();
    if (!data) return nullptr;
    GuitarPick& pick = GuitarPick::Spawn(kTemplate);
    // The icon is read just once, here, so UpdatePick must already have given the controller its
    // board and tile.
    if (auto* shown = pick.object().below<BuildingCollectViewModel>(engine::Search::All)) shown->show(*data);
    return &pick;
  }

  void UpdatePick(SceneObject& handle, int32_t tile) override {
    if (auto* data = handle.get<BuildingCollectDataController>()) data->SetData(board_, tile);
  }

  bool HandleClick(SceneObject& handle) override {
    auto* data = handle.get<BuildingCollectDataController>();
    // False only for a handle without a controller.
    return data && data->HandleClick();
  }

 private:
  // Held by reference: the board must outlive this object and the controllers it fills.
  GameboardModel& board_;
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeCollectMarkers(GameboardModel& board) {
  return std::make_unique<BuildingCollectPicks>(board);
}

}  // namespace game

AUTHORED(BuildingCollectDataController);
BINDABLE(BuildingCollectViewModel, ViewModelBase, GetIcon);

namespace game {

// Makes both component types known to the engine, so it belongs before the first marker is
// spawned.
void registerCollectMarker() {
  engine::registerComponent<BuildingCollectDataController>();
  engine::registerComponent<BuildingCollectViewModel>();
}

}  // namespace game
