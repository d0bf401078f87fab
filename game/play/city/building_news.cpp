// A finished building announces that it is the first of its kind and what it adds to the score; important ones get a
// celebration of their own.
#include <set>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/data/schedule/timeline.h"
#include "game/input/input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/city/city_news.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/save_replaced.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/tween/grow.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

// Lets the name be read before the score rises from the same building.
constexpr float kNameBeforeScoreSeconds = 1.5f;
// How long the camera takes to reach the building; returnToTown also ignores touches made before
// that time is over.
constexpr float kLookAtNewsSeconds = 1;

// A fixed point above the building for rising texts, even if the building changes meanwhile.
SceneObject& anchorOver(const ShownBoard& shown, SceneObject& object) {
  const SceneObject* roof = RoofAnchor(&object);
  SceneObject& anchor = engine::makeObject("flyoffAnchor", &shown.root);
  // The anchor hangs on the root, not on the building, so it stays in place if the building is
  // replaced. Without a roof anchor the text starts 1 above the object.
  anchor.transform().setPosition(object.transform().position() +
                                 glm::vec3(0, roof ? roof->transform().localPosition().y : 1, 0));
  engine::destroyLater(&anchor, 3);
  return anchor;
}

// Levels are counted from 0 in the data and from 1 for the player, hence the + 1.
void showName(SceneObject& anchor, const ProtoBuilding& building, const IProtoDatabase& db) {
  SpawnFlyoff<FlyoffTextLocToken>("ui/flyoff_found", anchor)
      .Initialize(building.HasLevels() ? "DiscoveryFlyoffLevels" : "DiscoveryFlyoff",
                  TK("Dialogs", building.id + "_name"), building.Level(db) + 1);
}

// If neighbouring buildings are finished together, their texts would overlap, so the scores are added up.
void showNewScore(const CityRoot& root, SceneObject& object, int32_t score) {
  constexpr glm::vec2 kOverlapDistance{0.3f, 0.08f};  // of the screen
  // Kept between calls, so each new text can be compared with the one before it. The reference is
  // tested before use, as that text may have gone.
  static Ref<FlyoffTextSimple> last;
  static glm::vec3 lastPosition;
  SceneObject& anchor = anchorOver(*root.ShownBoard, object);
  const glm::vec3 position = anchor.transform().position();
  const engine::Camera* camera = root.UIContext->CityCamera.get();
  // Without a camera the distance is set to 1, the whole screen, which is beyond both limits: the
  // texts then stay separate.
  const glm::vec2 distance =
      camera ? glm::abs(glm::vec2(camera->worldToViewport(position) - camera->worldToViewport(lastPosition)))
             : glm::vec2(1);
  const bool joins =
      last && last->object().active() && distance.x < kOverlapDistance.x && distance.y < kOverlapDistance.y;
  auto& words = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", anchor);
  // The new text takes over the amount of the last one before that shrinks away. Scores of 50, 30
  // and 20 in quick succession thus show 50, then 80, then 100.
  words.Initialize("CityScoreFlyoff", score + (joins ? last->GetAmount() : 0));
  if (joins) ShrinkAway(Ref<SceneObject>(last->object().parent()));
  if (joins && lastPosition.y > position.y) anchor.transform().setPosition(lastPosition);  // above the higher roof
  last = Ref<FlyoffTextSimple>(&words);
  // Read after the anchor may have been raised, so a third text joins at the height of the highest
  // roof so far.
  lastPosition = anchor.transform().position();
}

// Once the player has seen the new building, the camera returns to the town, unless something else has moved it or the
// player has gone on here.
engine::Routine returnToTown(const CityRoot& root, glm::vec2 position) {
  constexpr float kSeenSeconds = 4;
  // When the camera arrives. Earlier touches, such as the one that unwrapped the building, do not
  // count as the player going on.
  const double shownAt = engine::frameTime().now + kLookAtNewsSeconds;
  const GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  // Zoom and yaw are remembered now and must be exactly the same later; any difference means that
  // something else has moved the camera.
  const glm::vec2 view(camera.Zoom.Value(), camera.Yaw.Value());
  // Includes the second of travel, so the building is in view for about three seconds.
  co_yield engine::Seconds{kSeenSeconds};
  // While the to-do list has a controller, the return is put off, not given up; the tests below
  // then use the state after the wait.
  const engine::Wait free([&root] { return !root.InnerToDoList->Controller(); });
  co_yield free;
  const bool hasMoved = camera.FocusTarget() != position || glm::vec2(camera.Zoom.Value(), camera.Yaw.Value()) != view;
  if (!hasMoved && root.InputSystem->TouchedAt < shownAt && !root.QuestStory->IsPlaying()) FillViewWithTown(root);
}

// Starts the texts first and deals with the camera last, as the two early returns skip only what
// concerns the player's own unwrapping. The delayed texts hold a reference to the object and drop
// out if it has gone by then. They also use `building` by reference, so that record must outlive
// the delay.
void announceUnwrapped(CityRoot& root, ShownBoard& shown, const GameboardViewCity::Unwrapping& news) {
  const ProtoBuilding& building = news.building;
  const bool celebrates = news.isFirst && building.ConstructionData.Celebrate;
  const glm::vec3 middle = news.object.transform().localPosition();
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  constexpr float kFullSizeSeconds = 0.62f;  // then the camera has almost arrived, too
  // Decided before an announcement is shown, so the announcement cannot change the answer.
  const bool movesCamera = news.byHand && !camera.IsPresenting();
  const auto announceName = [&root, &shown, &building, over = Ref<SceneObject>(&news.object)] {
    if (over) showName(anchorOver(shown, *over), building, *root.ProtoDB);
  };
  // A celebration replaces the rising name, so the score need not wait for it.
  if (celebrates)
    ShowAnnouncement(AnnouncementType::BuildingDiscovered, building.id);
  else if (news.isFirst)
    root.BogTimeline->Insert(kFullSizeSeconds, announceName);
  const auto showScore = [&root, over = Ref<SceneObject>(&news.object), score = building.CityScore] {
    if (over) showNewScore(root, *over, score);
  };
  // After a rising name the score appears at 0.62 + 1.5 = 2.12 seconds, otherwise at 0.62.
  // Buildings that add nothing show no score.
  if (building.CityScore > 0)
    root.BogTimeline->Insert(kFullSizeSeconds + (news.isFirst && !celebrates ? kNameBeforeScoreSeconds : 0), showScore);
  // If the building opened without the player's hand, the camera may show it but does not return
  // later, and nothing is counted. While the build panel is open, the camera is left alone.
  if (!news.byHand) {
    if (!root.BuildModeModel->IsBuildPanel.Value()) BringIntoView(root, news.tile, HeightOfRoof(news.object));
    return;
  }
  const auto& blob = root.GameboardModel->Blob();
  TrackCount({.counter = "game_action",
              .kingdom = building.GetZoneTrackingName(),
              .phylum = building.id,
              .class_ = "unwrap",
              .genus = std::to_string(blob ? DailyTaskHelper::CalculateCityScore(*root.ProtoDB, *blob) : 0)});
  if (!movesCamera) return;
  // Must come before the routine starts, with the same coordinates: returnToTown takes a different
  // focus target as a sign that the camera has been moved.
  camera.LookAtMe({middle.x, middle.z}, kLookAtNewsSeconds);
  shown.root.start(returnToTown(root, {middle.x, middle.z}));
}

}  // namespace

// For a building known only by its tile: the text starts at a fixed height of 1 above the middle,
// whatever the roof.
void ShowDiscoveredName(const ShownBoard& shown, const IProtoDatabase& db, TileCoordinates tile,
                        const ProtoBuilding& building) {
  SceneObject& anchor = engine::makeObject("flyoffAnchor", &shown.root);
  anchor.transform().setPosition(TileCentre(shown.root.transform(), tile) + glm::vec3(0, 1, 0));
  engine::destroyLater(&anchor, 3);
  showName(anchor, building, db);
}

// The handlers use `root` and `shown` by reference, so both must outlive the returned
// subscriptions.
base::Subscriptions AnnounceBuildings(CityRoot& root, ShownBoard& shown) {
  base::Subscriptions subscriptions;
  subscriptions += shown.buildings.Unwrapped.on(engine::safely(
      [&root, &shown](const GameboardViewCity::Unwrapping& news) { announceUnwrapped(root, shown, news); }));
  // Announces buildings that were already finished when placed. Roads are not announced.
  const auto announcedTypes = std::make_shared<std::set<std::string>>();  // each type is announced only once
  subscriptions += root.BuildModeModel->Discovered.on(
      engine::safely([&root, &shown, announcedTypes](TileCoordinates tile, const ProtoBuilding& building) {
        const bool isRoad = building.ZoneData && building.ZoneData->Type == ZoneType::ROAD;
        // Roads are sorted out before the insertion and never enter the set. For a type already in
        // it, `insert` reports false and the building stays unannounced.
        if (isRoad || !announcedTypes->insert(building.id).second) return;
        if (building.ConstructionData.Celebrate)
          return ShowAnnouncement(AnnouncementType::BuildingDiscovered, building.id);
        ShowDiscoveredName(shown, *root.ProtoDB, tile, building);
      }));
  // Another save means another set of discoveries, so every type may be announced again. The
  // handlers share ownership of the set, which therefore lives on after this function returns.
  for (base::Event<>* event : SaveReplacedEvents(*root.TransactionProcessor))
    subscriptions += event->on(engine::safely([announcedTypes] { announcedTypes->clear(); }));
  return subscriptions;
}

}  // namespace game
