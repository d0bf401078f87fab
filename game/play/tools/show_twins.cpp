// Shows which two buildings can merge: both are framed and glow, since neighbours may hide the frames, and a hand drags
// one onto the other.
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/planning/twins.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/quests/interface_points.h"
#include "game/play/quests/quest_cursor.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/model_root.h"
#include "game/ui/context/free_room.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/animation/reactions.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

namespace {

constexpr double kShownSeconds = 6;  // unless the player does something else
constexpr float kLookAtTwinsSeconds = 0.5f;

// The result is empty if there are no quest hints or the hand can't be spawned. Whoever calls this
// has to destroy the hand.
engine::Ref<engine::SceneObject> showHand(const Twins& twins) {
  QuestHints* hints = QuestHints::Instance();
  const engine::Ref<engine::SceneObject> instance(hints ? engine::spawn("quests/show_merge", &hints->object())
                                                        : nullptr);
  if (auto* hand = !instance ? nullptr : instance->below<QuestHint>(engine::Search::All)) {
    const auto handTo = [](TileCoordinates tile, float seconds) {
      QuestHintAction action;
      action.X = tile.x;
      action.Z = tile.y;
      action.TweenSeconds = seconds;
      return action;
    };
    // Each twin is given twice in a row, so the second step of a pair has no distance to cover.
    // One round takes 0.6 + 0.6 + 1.1 + 0.5 = 2.8 seconds.
    hand->Actions = {handTo(twins.first, 0.6f), handTo(twins.first, 0.6f), handTo(twins.second, 1.1f),
                     handTo(twins.second, 0.5f)};
  }
  return instance;
}

// Moves both away from counters and cards, as far as the land allows, so that the player can touch them.
void bringIntoSight(const CityRoot& root, const Twins& twins) {
  constexpr float kHalfBuildingWidth = 60, kCloseEnough = 8, kMaxZoomOut = 0.25f;  // interface units; share of the zoom
  const UIContext& context = *root.UIContext;
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  if (!context.UICamera || !context.CityCamera) return;
  const auto placeOf = [](TileCoordinates tile) { return glm::vec2(CityToInterface(TileCentre(tile))); };
  // Half the size of a box around both buildings, with room for their width: centres 200 apart
  // across and 40 apart in height give a reach of 160 by 80.
  const glm::vec2 one = placeOf(twins.first), other = placeOf(twins.second), middle = (one + other) * 0.5f,
                  reach = glm::abs(one - other) * 0.5f + kHalfBuildingWidth;
  const glm::vec2 free = FreeRoom::NearestCentre(middle, reach);
  camera.KeepExtraZoom(0);  // the player continues from this view
  // Even at the best centre the box may not fit. Then the camera zooms out, by no more than a
  // quarter and no more than the zoom there is.
  if (FreeRoom::VisibleShare({free - reach, free + reach}) < 1)
    camera.SetExtraZoom(-std::min(kMaxZoomOut, camera.Zoom.Value()), kLookAtTwinsSeconds);
  // Below this distance a move would hardly be noticed, so the camera stays.
  if (glm::distance(free, middle) < kCloseEnough) return;
  const auto onScreen = [&](const glm::vec2& point) {
    return glm::vec2(context.UICamera->worldToScreen(glm::vec3(point, 0)));
  };
  const glm::vec2 focus = camera.FocusPoint.Value();
  // To shift the pair from middle to free, the view has to move the opposite way. If the free room
  // is 100 pixels to the right of the pair, the new focus is sought 100 pixels to the left of the
  // present one.
  const engine::Ray ray = context.CityCamera->ray(glm::vec2(context.CityCamera->worldToScreen({focus.x, 0, focus.y})) +
                                                  onScreen(middle) - onScreen(free));
  // A level or rising ray doesn't meet the ground ahead, and a level one would divide by zero
  // below.
  if (ray.direction.y >= 0) return;
  // Where the ray reaches height 0: from height 10 with a slope of -0.5 the quotient is -20, so
  // the point lies 20 lengths of the direction ahead.
  const glm::vec3 ground = ray.from - ray.direction * (ray.from.y / ray.direction.y);
  camera.LookAtMe({ground.x, ground.z}, kLookAtTwinsSeconds);
}

// The twins are taken by value because the routine lives on after ShowTwins has returned, when the
// caller's pair may be gone. The root is a reference and has to outlive the routine.
engine::Routine pointAtTwins(const CityRoot& root, Twins twins) {
  constexpr double kPulseSeconds = 1.1;
  while (root.InnerToDoList->Controller()) co_yield engine::NextFrame{};  // the list that opened this is still closing
  // Each wait is 0.1 seconds longer than a camera move, so the places are measured once the view
  // has settled. Zooming and moving both change where the pair lies on the screen, so later rounds
  // correct what is left.
  for (int attempt = 0; attempt < 3; ++attempt) {
    co_yield engine::Seconds{kLookAtTwinsSeconds + 0.1};
    bringIntoSight(root, twins);
  }
  const ShownBoard& shown = *root.ShownBoard;
  GameboardViewMerge* frames = &shown.merge;
  for (const TileCoordinates tile : {twins.first, twins.second}) frames->SpawnMergeHighlight(tile);
  const engine::Ref<engine::SceneObject> hand = showHand(twins);
  const Flyoff::DialogDelay dialogDelay;
  const double until = engine::frameTime().now + kShownSeconds;
  // A pulse of 0 makes the first flash start at once. A flash lasts as long as the gap between
  // two, so they follow each other without a pause. Another screen on the list ends the loop
  // early, but the clean-up below still runs.
  for (double pulse = 0; engine::frameTime().now < until && !root.InnerToDoList->Controller();) {
    if (engine::frameTime().now >= pulse) {
      pulse = engine::frameTime().now + kPulseSeconds;
      for (const TileCoordinates tile : {twins.first, twins.second}) {
        // Looked up anew for each pulse, as a building may disappear while the hint is shown.
        if (engine::SceneObject* object = shown.buildings.GetBuilding(tile))
          object->start(FlashReact(engine::Ref<engine::SceneObject>(object), kPulseSeconds, 0.7f));
      }
    }
    co_yield engine::NextFrame{};
  }
  if (hand) engine::destroy(hand);
  for (const TileCoordinates tile : {twins.first, twins.second}) frames->ClearMergeHighlight(tile);
}

}  // namespace

void ShowTwins(const CityRoot& root, const Twins* twins) {
  if (!twins || !root.ShownBoard) return ShowBuildTools();  // there is no pair yet: build one
  const glm::vec2 one(twins->first.x, twins->first.y), other(twins->second.x, twins->second.y);
  // Coordinates name a tile's corner, so half a tile leads to the centre: tiles (4, 2) and (6, 2)
  // give (5.5, 2.5).
  root.GameboardCameraSystem->LookAtMe((one + other) * 0.5f + 0.5f, kLookAtTwinsSeconds);
  root.ShownBoard->root.start(pointAtTwins(root, *twins));
}

}  // namespace game
