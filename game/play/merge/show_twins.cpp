// Which two shall be merged? The cheapest pair of the town stands in frames, and a hand carries the one onto the other.
#include <tuple>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/hud/hud_root.h"
#include "game/play/merge/show.h"
#include "game/play/quests/quest_cursor.h"
#include "game/play/quests/quest_hints.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"

namespace game {

namespace {

// Counted in the time of engine::frameTime(), which show() compares against on each frame.
constexpr double kShown = 6;  // seconds, unless the player turns to something else

struct Twins {
  TileCoordinates one, other;
  int32_t price = 0, apart = 0;
  // Price decides first and distance only breaks a tie: {price 100, apart 9} comes before {120,
  // 1}, but after {100, 4}.
  bool operator<(const Twins& more) const { return std::tie(price, apart) < std::tie(more.price, more.apart); }
};

std::optional<Twins> cheapest(const ModelRoot& root) {
  const GameboardModel& board = *root.GameboardModel;
  std::optional<Twins> best;
  for (const ProtoBuilding& kind : root.ProtoDB->GetDataByType<ProtoBuilding>()) {
    const ProtoBuildingConstruction& plan = kind.ConstructionData;
    // Kinds without a next stage, or with an XP progression, offer no pair here, so their tiles
    // are not even looked up.
    const bool merges = !plan.UpgradeTo.empty() && plan.UpgradeXpProgression == BuildingXPProgression::NONE;
    const TileSet* standing = merges ? board.GetTilesById(kind.id) : nullptr;
    if (!standing) continue;
    std::vector<TileCoordinates> built;
    for (const int32_t tile : *standing) {
      if (isBuilt(*board.Get(tile))) built.emplace_back(tile);
    }
    // One price holds for the whole kind, so among its own pairs the distance alone decides.
    const int32_t price = kind.GetUpgradeCost(*root.ProtoDB, root.LocalPlayerInfo->Blob);
    for (size_t i = 0; i < built.size(); ++i) {
      // Starting after i keeps a building from pairing with itself and visits each pair once.
      for (size_t j = i + 1; j < built.size(); ++j) {
        // Steps along both axes, not the straight line: (2, 3) and (5, 1) are 3 + 2 = 5 apart.
        const int32_t apart = std::abs(built[i].x - built[j].x) + std::abs(built[i].y - built[j].y);
        const Twins pair{built[i], built[j], price, apart};
        if (!best || pair < *best) best = pair;
      }
    }
  }
  return best;
}

// Returns an empty Ref without the hints object or the asset; show() then gets by with the frames
// alone.
engine::Ref<engine::SceneObject> showHand(const Twins& twins) {
  QuestHints* hints = QuestHints::Instance();
  const auto original = engine::load<engine::SceneObject>("quests/show_merge");
  if (!hints || !original) return {};
  engine::SceneObject& made = engine::copy(*original, &hints->object(), engine::Attach::Fresh);
  made.setLayers(hints->object().layer());
  if (auto* hand = made.below<QuestHint>(engine::Search::All)) {
    const auto to = [](TileCoordinates tile, float seconds) {
      QuestHintAction action;
      action.X = tile.x, action.Z = tile.y, action.TweenSeconds = seconds;
      return action;
    };
    // Naming a tile twice in a row lets the hand rest there: 0.6 s to the first, 0.6 s of rest,
    // 1.1 s across, 0.5 s of rest.
    hand->Actions = {to(twins.one, 0.6f), to(twins.one, 0.6f), to(twins.other, 1.1f), to(twins.other, 0.5f)};
  }
  return engine::Ref<engine::SceneObject>(&made);
}

// The pair comes by value because ShowTwins returns, and its own copy ends, while this routine
// still runs.
engine::Routine show(GameboardViewMerge* frames, Twins twins) {
  while (ToDoList::Busy()) co_yield engine::NextFrame{};  // the list that has sent him here is closing
  for (const TileCoordinates tile : {twins.one, twins.other}) frames->SpawnMergeHighlight(tile);
  const engine::Ref<engine::SceneObject> hand = showHand(twins);
  // Taken after the wait above, so a slowly closing list does not use up the seconds of the hint.
  const double until = engine::frameTime().now + kShown;
  while (engine::frameTime().now < until && !ToDoList::Busy()) co_yield engine::NextFrame{};
  if (hand) engine::destroy(hand);
  for (const TileCoordinates tile : {twins.one, twins.other}) frames->ClearMergeHighlight(tile);
}

}  // namespace

void ShowTwins() {
  const ModelRoot& root = ModelRoot::Instance();
  const std::optional<Twins> twins =
      root.ShownBoard && root.GameboardModel->MergeCap() >= 2 ? cheapest(root) : std::nullopt;
  if (!twins) {
    if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->OnBuildPressed();  // the first of them is missing
    return;
  }
  const glm::vec2 one(twins->one.x, twins->one.y), other(twins->other.x, twins->other.y);
  // The added half moves from tile corners to tile centres: (2, 3) and (5, 1) average to (3.5, 2),
  // and the camera looks at (4, 2.5).
  root.GameboardCameraSystem->LookAtMe((one + other) * 0.5f + 0.5f, 0.5f);
  root.ShownBoard->root.start(show(&root.ShownBoard->merge, *twins));
}

}  // namespace game
