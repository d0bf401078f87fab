/*
 * Chooses the one place that houses must not hide. WatchedPlace tests the candidates in order of
 * rank: while planning, just the building in hand; otherwise what is inspected, then what the
 * camera follows, then the newest building near the middle of the screen, and last the sign of
 * open land there. Some branches end with no place at all instead of passing on to the next.
 */
#include "game/play/city/watched_place.h"

#include <glm/geometric.hpp>

#include "engine/scene/frame_time.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/quests/quest_story.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/model_root.h"

namespace game {

// Buildings do not fold down for an agent that is about to vanish.
static bool staysInSight(const Agent& agent) {
  // A trip of 20 seconds with 19.5 behind it has half a second left, so the agent no longer
  // counts.
  constexpr float kMinTripSeconds = 1;
  return !agent.IsInside() && agent.PlannedTrip().Seconds() - agent.SecondsUnderWay() > kMinTripSeconds;
}

// Where a newly won building in the player's hand would be placed.
static std::optional<ViewClearer::Watch> placeOfHeldBuilding() {
  constexpr float kHalfBuildingWidth = 0.4f, kWallHeight = 0.5f;
  const auto* hand = MergeHandleViewModel::Active();
  if (!hand || hand->IsMerging() || !hand->Held().IsNew()) return std::nullopt;
  const HeldBuilding& held = hand->Held();
  const glm::vec2 size(held.Width(), held.Depth());
  // The middle of the footprint: a target of (4, 6) with a size of 2 by 3 gives (5, 7.5).
  ViewClearer::Watch watch{glm::vec2(held.Target().x, held.Target().y) + size * 0.5f, kHalfBuildingWidth, kWallHeight};
  // Goes row by row: at a width of 2, i = 3 is the offset (1, 1).
  for (int32_t i = 0; i < held.Width() * held.Depth(); ++i)
    watch.occupies.push_back(held.Target() + TileCoordinates(i % held.Width(), i / held.Width()));
  return watch;
}

// The park or landmark that the player has built for a quest, while the quest shows it; else null.
static const ProtoBuilding* shownByQuest(const CityRoot& root, TileCoordinates ground) {
  const QuestStory* story = root.QuestStory;
  const TilePtr built = root.GameboardModel->GetWithOffsets(ground);
  if (!story || !story->IsShowingBuilding() || !built) return nullptr;
  const ProtoBuilding& building = built->Building(*root.ProtoDB);
  // A park counts, and so does a building without zone data; any other building gives null.
  return building.Park || !building.ZoneData ? &building : nullptr;
}

// The sign of open land in the middle of the screen.
static std::optional<ViewClearer::Watch> watchedSign(const CitySystems& systems, const glm::vec2& middleOfScreen) {
  constexpr float kHalfSignWidth = 0.6f, kPostHeight = 0.5f;
  // floor also rounds negative places down, which a cast alone would not. The point (3.7, 8.2)
  // lies on tile (3, 8), whose middle (3.5, 8.5) is returned.
  const glm::vec2 corner = glm::floor(middleOfScreen);
  const int32_t tileIndex = TileCoordinates(static_cast<int32_t>(corner.x), static_cast<int32_t>(corner.y)).index;
  const LandSubdivisionSystem& lands = *systems.LandSubdivisionSystem;
  const ProtoSubdivision* land = lands.IsActiveSign(tileIndex) ? lands.GetSubdivision(tileIndex) : nullptr;
  if (!land || systems.GameboardModel->CityScore.Value() < land->UnlockAmount) return std::nullopt;
  return ViewClearer::Watch{corner + 0.5f, kHalfSignWidth, kPostHeight};
}

std::optional<ViewClearer::Watch> WatchedPlace(const CityRoot& root) {
  if (root.BuildModeModel->IsBuildPanel.Value()) return placeOfHeldBuilding();
  constexpr float kHalfPersonWidth = 0.2f;  // with some space around
  const GameboardInputSystem& input = *root.GameboardInputSystem;
  if (const auto car = input.inspectCar.Value()) {
    // A car that is about to vanish ends the search; nothing of lower rank takes its place.
    if (!staysInSight(*car)) return std::nullopt;
    return ViewClearer::Watch{car->Sample().position};
  }
  if (const auto citizen = input.inspectCitizen.Value()) {
    return ViewClearer::Watch{
        .place = citizen->Sample().position, .halfWidth = kHalfPersonWidth, .staysOutdoors = true, .foldsTrees = true};
  }
  constexpr float kHalfBuildingTiles = 0.4f, kDoorHeight = 0.4f;
  const engine::SceneObject* object =
      input.inspectCoords.Value() && root.ShownBoard
          ? root.ShownBoard->buildings.GetBuilding(root.GameboardModel->GetOriginTile(*input.inspectCoords.Value()))
          : nullptr;
  if (object) {
    const glm::vec3 position = object->transform().position();
    return ViewClearer::Watch{
        .place = {position.x, position.z}, .halfWidth = kHalfBuildingTiles, .height = kDoorHeight, .foldsTrees = true};
  }
  if (const auto followed = root.GameboardCameraSystem->followTransform) {
    const QuestStory* story = root.QuestStory;
    // The camera holds a view, not an agent, so the views of the agents are compared with it. If
    // the match is about to vanish there is no place to watch; without a match the followed thing
    // is watched as it is.
    const auto isGoing = [&](const CitySim::AgentPtr& agent) {
      return story && story->ViewOfAgent && story->ViewOfAgent(*agent) == followed.get() && !staysInSight(*agent);
    };
    if (std::ranges::any_of(root.CitySim->Agents(), isGoing)) return std::nullopt;
    const glm::vec3 position = followed->transform().position();
    return ViewClearer::Watch{{position.x, position.z}};
  }
  const glm::vec2 middleOfScreen = root.GameboardCameraSystem->FocusPoint.Value();
  constexpr double kSeenSeconds = 3;
  constexpr float kNearTiles = 0.8f, kRoofHeight = 1.2f;  // only towers make way for it
  const auto newest = root.ShownBoard ? root.ShownBoard->buildings.GetNewest() : std::nullopt;
  // The zero is not used, because the test of newest comes first.
  const glm::vec2 position = newest ? glm::vec2(newest->place.x, newest->place.z) : glm::vec2(0);
  if (newest && glm::distance(position, middleOfScreen) < kNearTiles) {
    const TileCoordinates ground = TileAt(root.ShownBoard->root.transform(), newest->place);
    // A street is seen between its houses.
    const float halfWidth = root.GameboardModel->IsRoad(ground) ? 0 : kHalfBuildingTiles;
    const ProtoBuilding* building = shownByQuest(root, ground);
    // During extra zoom a quest's park makes trees fold and leaves the buildings up. Without the
    // zoom, the park is treated like any other new building, for three seconds after painting.
    if (building && building->Park && root.GameboardCameraSystem->ExtraZoom.Value() > 0)
      return ViewClearer::Watch{.place = position, .halfWidth = halfWidth, .foldsTrees = true, .foldsBuildings = false};
    // There is no time limit here; the place is watched for as long as the quest shows the
    // building.
    if (building && !building->Park) return ViewClearer::Watch{position, halfWidth, kDoorHeight};
    if (engine::frameTime().now < newest->paintedAt + kSeenSeconds)
      return ViewClearer::Watch{position, halfWidth, kRoofHeight};
  }
  return watchedSign(*root.Systems, middleOfScreen);
}

}  // namespace game
