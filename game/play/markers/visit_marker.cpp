// Another player has visited and left something: a tap takes it and names the visitor.
#include "engine/scene/world.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/save/city_data.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/marker_types.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

using engine::SceneObject;

// On the marker's anchor: whose visit is shown, and whether it has just been taken.
class VisitDataController final : public engine::Component, public engine::IClickHandler {
 public:
  const MarkerContext* context = nullptr;
  int32_t tile = 0;
  int64_t visitor = 0;

  void OnPointerClicked(engine::PointerEvent&) override { Acknowledge(); }
  void Acknowledge() {
    if (!context || std::exchange(isTaken_, true)) return;
    if (context->names && object().parent())
      object().parent()->start(showVisitor(*context, *object().parent(), transform().position(), visitor));
    // The same player may have come twice: the next visit can be taken after this one.
    const CitySystems& systems = context->systems;
    CommitDetached(
        systems.Session.Processor,
        std::make_shared<AcknowledgeVisit>(systems.GameboardModel->CityId.Value(), TileCoordinates(tile), visitor),
        [self = engine::Ref<VisitDataController>(this)] {
          if (self) self->isTaken_ = false;
        });
  }

 private:
  // A tap on the building also opens its panel, so wait until that is closed.
  static engine::Routine showVisitor(const MarkerContext& context, SceneObject& markers, glm::vec3 position,
                                     int64_t visitor) {
    co_yield engine::NextFrame{};
    const engine::Wait read([&context] { return !context.screens.Controller(); });
    co_yield read;
    SceneObject& anchor = engine::makeObject("flyoffAnchor", &markers);
    anchor.transform().setPosition(position);
    engine::destroyLater(&anchor, 3);
    SpawnFlyoff<FlyoffTextVisitor>("ui/flyoff_visitor", anchor)
        .Initialize("CityVisitorFlyoff", context.names->GetPlayerName(visitor));
  }

  bool isTaken_ = false;
};

namespace {

class VisitMarkers final : public IMarkerKind {
 public:
  explicit VisitMarkers(const MarkerContext& context) : context_(context), board_(*context.systems.GameboardModel) {}
  // Not during the first lessons, when there is hardly a city to visit.
  bool CanSpawn() const override { return board_.AreCarTapsEnabled(); }
  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> tiles;
    for (const auto& [tileIndex, visits] : board_.VisitData.Items())
      if (visits && !visits->empty()) tiles.push_back(firstTile(tileIndex));
    return tiles;
  }
  GuitarPick* SpawnBubble(SceneObject&, int32_t) override { return &GuitarPick::Spawn("VisitGuitarPick"); }
  void Update(SceneObject& anchor, int32_t tileIndex) override {
    auto& controller = anchor.getOrAdd<VisitDataController>();
    controller.context = &context_;
    for (const auto& [visitedTile, visits] : board_.VisitData.Items()) {
      if (!visits || visits->empty() || firstTile(visitedTile) != tileIndex) continue;
      controller.tile = visitedTile;
      controller.visitor = visits->front().Visitor;
      return;
    }
  }
  bool HandleTap(SceneObject& anchor) override {  // false, so the building reacts, too
    if (auto* controller = anchor.get<VisitDataController>()) controller->Acknowledge();
    return false;
  }

 private:
  // Of the building that covers the tile now: it may be larger than the one that was visited.
  int32_t firstTile(int32_t tileIndex) const { return board_.GetOriginTile(TileCoordinates(tileIndex)).index; }

  const MarkerContext& context_;
  const GameboardModel& board_;
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeVisitMarkers(const MarkerContext& context) {
  return std::make_unique<VisitMarkers>(context);
}

}  // namespace game

AUTHORED(VisitDataController);
