/*
 * Moves the camera to points that the current quest asks for if none of their bubbles is fully
 * visible. Begin subscribes to changes of the waiting items and to the end of story parts; both
 * lead to checkForPoints, which starts the routine showPoints. That routine waits for its turn
 * among the notices, looks again and moves the camera, at most once in a row for the same quest.
 * LeavePointFor works apart from this and makes sure that a quest for a single point has one to
 * find.
 */
#include "game/play/quests/quest_points_finder.h"

#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/loot.h"
#include "game/data/records/quest.h"
#include "game/play/board/into_view.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// Null if there is no quest, and also if the current one asks for something other than points.
static const ProtoQuest* questForPoints(const CitySession& session) {
  const ProtoQuest* quest = QuestHelper::GetQuest(session.LocalBlob, session.ProtoDB);
  return quest && QuestHelper::AsksForPoints(*quest) ? quest : nullptr;
}

struct HiddenBubble {
  glm::vec2 roof;     // on the board
  engine::Box place;  // on the screen
};

// The wanted item on a roof; empty if one of its bubbles is visible.
static std::optional<HiddenBubble> findHiddenBubble(const CityRoot& root, const std::string& item) {
  // Stands in for the height if the building has no object or no roof anchor at the moment.
  constexpr float kUsualRoof = 1;
  constexpr glm::vec2 kLow(-46, 0), kHigh(46, 118);  // a bubble, seen from its tip
  const UIContext& context = *root.UIContext;
  std::optional<HiddenBubble> found;
  for (const auto& [tileIndex, waiting] : root.GameboardModel->TapToCollectData) {
    if (waiting->Items().valueOr(item, 0) <= 0) continue;
    const TileCoordinates coordinates(tileIndex);
    // The middle of the tile: tile (3, 5) gives (3.5, 5.5).
    const glm::vec2 roof = glm::vec2(coordinates.x, coordinates.y) + 0.5f;
    const engine::SceneObject* object = root.ShownBoard ? root.ShownBoard->buildings.GetBuilding(coordinates) : nullptr;
    const engine::SceneObject* anchor = RoofAnchor(object);
    const float height = anchor ? anchor->transform().position().y : kUsualRoof;
    // The second board coordinate is the world's z, and y is the height. The result is then
    // converted to the space of the UI camera, in which the bubble's box is measured.
    const glm::vec3 screen = context.CityCamera->worldToScreen({roof.x, height, roof.y});
    const glm::vec2 tip(context.UICamera->screenToWorld({screen.x, screen.y, 0}));
    const engine::Box area{tip + kLow, tip + kHigh};
    // One bubble in full view is enough, so the whole search ends, even if a hidden one was found
    // before.
    if (FreeRoom::VisibleShare(area) >= 1) return {};  // a bubble only appears where all of it can be seen
    // A later hidden bubble replaces an earlier one, so the last in the collection is returned,
    // not the nearest.
    found = HiddenBubble{roof, area};
  }
  return found;
}

void QuestPointsFinder::Begin() {
  // Drops earlier subscriptions, so that calling Begin again does not run each check twice.
  subscriptions_.end();
  subscriptions_ += root_.GameboardModel->TapToCollectData.CollectionModified.on(
      engine::safely([this](const auto&) { checkForPoints(); }));
  subscriptions_ += root_.QuestStory->Finished.on(engine::safely([this] { checkForPoints(); }));
  checkForPoints();
}

// For a single point, luck could let the player wait for minutes. So one is left at the nearest place that gives such
// points.
void QuestPointsFinder::LeavePointFor(const ProtoQuest& quest) {
  const GameboardModel& board = *root_.GameboardModel;
  if (quest.goalAmount != 1 || !QuestHelper::AsksForPoints(quest) || board.IsVisiting()) return;
  for (const auto& [tileIndex, waiting] : board.TapToCollectData) {
    // Such a point already waits somewhere, on whatever roof, so no other is needed.
    if (waiting->Items().valueOr(quest.goalItemId, 0) > 0) return;
  }
  const glm::vec2 focus = root_.GameboardCameraSystem->FocusTarget();
  std::optional<TileCoordinates> nearest;
  const auto away = [&](TileCoordinates tile) { return glm::distance(focus, glm::vec2(tile.x, tile.y)); };
  for (const int32_t index : board.OutingTargets()) {
    const TileCoordinates tile(index);
    const auto& drops = board.BuildingAt(tile).OutingData.LootDrops;
    const bool dropsPoint = std::ranges::find(drops, quest.goalItemId, &ProtoCityLootDrop::ItemId) != drops.end();
    // Only a strictly smaller distance replaces the find, so on a tie the first target stays.
    if (dropsPoint && (!nearest || away(tile) < away(*nearest))) nearest = tile;
  }
  if (nearest) root_.CitySim->Earnings.LeaveAtBuilding(*nearest, quest.goalItemId, 1);
}

void QuestPointsFinder::checkForPoints() {
  const ProtoQuest* quest = questForPoints(root_.Systems->Session);
  // While the routine is running, further changes start no second one; it reads the quest and the
  // bubbles itself when its turn comes.
  if (quest && quest->id != shownForQuestId_ && !showRoutine_.running())
    showRoutine_ = root_.Systems->Session.StartRoutine(showPoints());
}

engine::Routine QuestPointsFinder::showPoints() {
  constexpr float kCameraMoveSeconds = 0.8f;
  co_yield TurnOf(Notice::WantedPoint, root_);
  // The turn may come much later, so the quest, the visit and the cameras are checked only now.
  const ProtoQuest* quest = questForPoints(root_.Systems->Session);
  const UIContext& context = *root_.UIContext;
  if (!quest || root_.GameboardModel->IsVisiting() || !context.CityCamera || !context.UICamera) co_return;
  const auto bubble = findHiddenBubble(root_, quest->goalItemId);
  if (!bubble) co_return;
  // Noted only when there is something to show. If the routine ends earlier, the next change can
  // start it again for the same quest.
  shownForQuestId_ = quest->id;
  // Moves no further than needed: beyond a shop at the edge of the town there is only empty paper.
  constexpr glm::vec2 kMargin(60, 60);
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  const glm::vec2 from = camera.FocusPoint.Value();
  const auto shift = ShiftIntoView(context, bubble->place, kMargin);
  // Example: if 3 units bring the bubble into view and its roof is 8 units away, the camera moves
  // by 3. Without a shift, or with one that is no shorter, it goes to the roof itself.
  const bool isShorter = shift && glm::length(*shift) < glm::distance(from, bubble->roof);
  camera.LookAtMe(isShorter ? from + *shift : bubble->roof, kCameraMoveSeconds);
}

}  // namespace game
