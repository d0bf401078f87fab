// The bubble with what a building has earned: a tap collects it.
#include "game/play/markers/marker_types.h"

#include <set>
#include <tuple>

#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/loot.h"
#include "game/data/records/quest.h"
#include "game/data/save/player_blob.h"
#include "game/play/markers/collect_bubble.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/makes_room.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/life/blips.h"

namespace game {

using engine::SceneObject;

namespace {

constexpr size_t kMaxBubbles = 4;  // with coins, the richest first: more would hide the city
constexpr int32_t kMinCoins = 8;   // with fewer coins, a tap inspects the house instead
constexpr const char* kCollectBubble = "BuildingCollectGuitarPick";

}  // namespace

// On the marker's anchor; knows what can be collected.
class BuildingCollectDataController final : public engine::Component, public engine::IClickHandler {
 public:
  void Initialize(const MarkerContext& context, int32_t tileIndex) {
    context_ = &context;
    tile_ = tileIndex;
    // The icons also fly when something other than a tap collects the coins.
    listen(earnings().Collecting, [this](TileCoordinates from) {
      if (from.index == tile_) sendIcons();
    });
  }
  BoardWallet::WaitingItems& WaitingItems() const { return board().GetTapToCollectObservable(tile_); }

  bool IsCollecting() const { return isCollecting_; }
  void OnPointerClicked(engine::PointerEvent&) override { HandleClick(); }
  // `showsSum`: shows the sum over the roof; false while something bigger happens there.
  bool HandleClick(bool showsSum = true) {
    if (isCollecting_) return false;  // already collecting; a second tap inspects the building
    if (!earnings().HasRoomFor(TileCoordinates(tile_))) {
      if (showsSum) showSum(0);  // the purse is full, the coins stay
      return false;              // the building's card opens
    }
    showsSum_ = showsSum;
    wasTapped_ = true;
    earnings().Collect(TileCoordinates(tile_));
    return true;
  }

 private:
  GameboardModel& board() const { return *context_->systems.GameboardModel; }
  CityEarnings& earnings() const { return context_->systems.CitySim->Earnings; }

  void sendIcons();
  bool isDiscovery(const std::string& id) const;
  void showBlips(const DooberWorker::Winnings& waiting) const;
  DooberWorker::Winnings flyingPart(const DooberWorker::Winnings& waiting) const;
  void startFlight(DooberWorker::Winnings flying);
  void replaceAtNextEarnings();
  void showSum(int32_t coins) { ShowEarnings(object(), context_->purse.TextForEarnings(kCoin, coins)); }
  void track() const {
    const ProtoBuilding& building = board().BuildingAt(TileCoordinates(tile_));
    TrackCount({.counter = "game_action",
                .kingdom = building.GetZoneTrackingName(),
                .phylum = building.id,
                .class_ = "click",
                .family = "collect",
                .genus = std::to_string(board().CityScore.Value())});
  }
  const MarkerContext* context_ = nullptr;
  int32_t tile_ = 0;
  bool isCollecting_ = false, showsSum_ = true, wasTapped_ = false;
  base::Subscription newEarningsSubscription_;
};

void BuildingCollectDataController::sendIcons() {
  const auto* waiting = board().TapToCollectData.TryGetValue(tile_);
  if (!waiting || std::exchange(isCollecting_, true)) return;
  constexpr float kAfterEventSeconds = 0.15f;
  // If something bigger happens, that is heard first.
  RaiseAudio({.id = "BuildingCoinTap", .delaySeconds = showsSum_ ? 0 : kAfterEventSeconds});
  if (!wasTapped_) showBlips((*waiting)->Items());
  DooberWorker::Winnings flying = flyingPart((*waiting)->Items());
  const int32_t coins = flying.valueOr(kCoin, 0);
  if (showsSum_ && coins > 0) showSum(coins);
  startFlight(std::move(flying));
  replaceAtNextEarnings();
  track();
}

// Whether the player gets such an item for the first time. It doesn't fly, as it is presented separately.
bool BuildingCollectDataController::isDiscovery(const std::string& id) const {
  const CitySession& session = context_->systems.Session;
  const auto* item = session.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(id);
  return item && item->Celebrate && !session.LocalBlob.DiscoveredIds.Contains(id);
}

void BuildingCollectDataController::showBlips(const DooberWorker::Winnings& waiting) const {
  SceneObject* object = context_->view.GetBuilding(TileCoordinates(tile_));
  for (const auto& [id, amount] : waiting) {
    const auto* item = context_->systems.Session.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(id);
    if (object && item) BlipQueue::Of(*object).AddBlip(*item, amount);
  }
}

DooberWorker::Winnings BuildingCollectDataController::flyingPart(const DooberWorker::Winnings& waiting) const {
  DooberWorker::Winnings flying;
  for (const auto& [id, amount] : waiting) {
    const int32_t arrives = id == kCoin ? std::min(amount, context_->purse.Room()) : amount;
    if (!isDiscovery(id) && arrives > 0) flying.set(id, arrives);
  }
  return flying;
}

// The save is updated at once, the counters when the icons land.
void BuildingCollectDataController::startFlight(DooberWorker::Winnings flying) {
  // The icons leave from a place of their own, as this marker may end before they land.
  constexpr float kLongestFlightSeconds = 8, kNewBuildingSeconds = 1.2f;
  SceneObject& anchor = engine::makeObject("Leaving", object().parent());
  anchor.transform().setPosition(transform().position());
  engine::destroyLater(&anchor, kLongestFlightSeconds);
  const engine::Ref<SceneObject> from(&anchor);
  float secondsBetween = 0;
  for (GuitarPick* bubble : GuitarPick::OwnedBy(object())) {
    bubble->Owner = bubble->Follow = from;
    auto* viewModel = bubble->object().below<BuildingCollectViewModel>(engine::Search::All);
    if (!viewModel) continue;
    secondsBetween = viewModel->secondsBetweenFlyoffs;
    viewModel->Collect([this](const std::string& id) { return isDiscovery(id); });
  }
  // They leave early, as they would cover the sum, but not before a newly merged house has its colours.
  const bool isMerging = !showsSum_ && IsMergeScreenOnTop();
  std::make_shared<DooberWorker>(context_->systems, std::move(flying))
      ->Run([from](const std::string&) { return from.get(); },
            {.before = isMerging ? kNewBuildingSeconds : 0, .between = secondsBetween, .atOnce = true}, {});
}

// New earnings get a marker of their own, even while these icons are still flying.
void BuildingCollectDataController::replaceAtNextEarnings() {
  newEarningsSubscription_ =
      WaitingItems().CollectionModified.on(engine::safely([anchor = engine::Ref<SceneObject>(&object())](const auto&) {
        if (!anchor) return;
        auto* markers = anchor->above<BuildingMarkers>();
        engine::destroy(anchor);
        if (markers) markers->Refresh();
      }));
}

namespace {

class CollectMarkers final : public IMarkerKind {
 public:
  explicit CollectMarkers(const MarkerContext& context) : context_(context), board_(*context.systems.GameboardModel) {}

  std::vector<MarkedTile> GetTiles() override {
    const bool collectsByItself = board_.IsAutoCollectEnabled(kCoin);
    constexpr int64_t kMoveFactor = 2;  // the richer roof must have twice as much, or bubbles would jump to and fro
    struct Roof {
      int32_t tileIndex;
      bool isWanted;
      int64_t worth;
    };
    std::vector<Roof> roofs;
    for (const auto& [tileIndex, waiting] : board_.TapToCollectData) {
      int32_t sum = 0;
      for (const auto& [id, amount] : waiting->Items()) sum += amount;
      const int32_t coins = waiting->Items().valueOr(kCoin, 0);
      if (sum > coins || coins >= (collectsByItself ? 1 : kMinCoins))
        roofs.push_back({tileIndex, isWanted(tileIndex), bubbleTiles_.contains(tileIndex) ? sum * kMoveFactor : sum});
    }
    // Those with points for the quest first, then the richest.
    std::ranges::sort(roofs, [](const Roof& a, const Roof& b) {
      return std::tie(b.isWanted, b.worth, a.tileIndex) < std::tie(a.isWanted, a.worth, b.tileIndex);
    });
    // Only these get a bubble, but a tap also collects from any other roof with enough coins. Few coins without a
    // bubble stay, or a busy park could never be inspected.
    bubbleTiles_.clear();
    std::vector<MarkedTile> tiles;
    for (const Roof& roof : roofs) {
      const bool getsBubble = bubbleTiles_.size() < kMaxBubbles;
      if (getsBubble) bubbleTiles_.insert(roof.tileIndex);
      const auto* waiting = board_.TapToCollectData.TryGetValue(roof.tileIndex);
      if (getsBubble || (*waiting)->Items().valueOr(kCoin, 0) >= kMinCoins)
        tiles.emplace_back(roof.tileIndex, getsBubble);
    }
    return tiles;
  }

  GuitarPick* SpawnBubble(SceneObject& anchor, int32_t) override {
    const auto* data = anchor.get<BuildingCollectDataController>();
    if (!data || data->IsCollecting()) return nullptr;
    GuitarPick& bubble = GuitarPick::Spawn(kCollectBubble);
    if (auto* viewModel = bubble.object().below<BuildingCollectViewModel>(engine::Search::All))
      viewModel->Initialize(data->WaitingItems());
    return &bubble;
  }

  void Update(SceneObject& anchor, int32_t tileIndex) override {
    if (!anchor.get<BuildingCollectDataController>())
      anchor.add<BuildingCollectDataController>().Initialize(context_, tileIndex);
    for (GuitarPick* bubble : GuitarPick::OwnedBy(anchor))
      bubble->object().need<MakesRoom>().Weight = isWanted(tileIndex);
  }

  bool HandleTap(SceneObject& anchor) override {
    auto* data = anchor.get<BuildingCollectDataController>();
    return data && data->HandleClick();
  }
  void CollectBeforeMove(SceneObject& anchor) override {
    if (auto* data = anchor.get<BuildingCollectDataController>()) data->HandleClick(false);
  }

 private:
  // Whether the quest asks for points that this building has earned.
  bool isWanted(int32_t tileIndex) const {
    const CitySession& session = context_.systems.Session;
    const ProtoQuest* quest = QuestHelper::GetQuest(session.LocalBlob, session.ProtoDB);
    const auto* waiting = board_.TapToCollectData.TryGetValue(tileIndex);
    return quest && waiting && QuestHelper::AsksForPoints(*quest) &&
           (*waiting)->Items().valueOr(quest->goalItemId, 0) > 0;
  }

  const MarkerContext& context_;
  const GameboardModel& board_;
  std::set<int32_t> bubbleTiles_;  // tiles that got a bubble when they were last chosen
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeCollectMarkers(const MarkerContext& context) {
  return std::make_unique<CollectMarkers>(context);
}

}  // namespace game

AUTHORED(BuildingCollectDataController);

namespace game {

void RegisterCollectMarker() {
  engine::registerComponents<BuildingCollectDataController, BuildingCollectViewModel, BuildingCollectIconViewModel>();
}

}  // namespace game
