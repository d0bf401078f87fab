/*
 * Runs the inspect screen for one building or one piece of closed land. A request puts a
 * controller on the to-do list; its Open fills the panel, moves the camera, places a bubble on an
 * anchor above the roof and subscribes to changes of happiness. Such a change only sets a flag,
 * and LitArea does the highlighting when it next runs. Leave removes the bubble, its anchor, the
 * lights and the subscription, and Cleanup clears the inspected coordinates.
 */
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/board/footprint.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/building_stat.h"
#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/glow_lights.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/markers/guitar_pick.h"
#include "game/ui/screens/open_screens.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

namespace {
constexpr float kCloserZoom = 0.38f, kClosestZoom = 1.14f;
constexpr float kSteepDegrees = 32;
// Buildings below this height are enlarged, at most by this factor.
constexpr float kSmallBuildingHeight = 0.85f, kMaxEnlarged = 1.3f;
constexpr float kFittingTiles = 8.2f;  // tiles that fit between its card and the paint panel, zoomed out fully

// The player inspects a building, or land that can be opened.
class BuildingInspectController final : public InspectScreen {
 public:
  BuildingInspectController(CityRoot& root, TileCoordinates tile);  // `tile`: its first tile

 private:
  void Open() override;
  void Leave() override;
  void Cleanup() override;
  Light LitArea() override;
  void highlight();
  void moveCamera(const glm::vec3& anchor);
  void showBubble(const glm::vec3& anchor);

  const TileCoordinates tile_;
  // Read once, when the controller is made. The land may be opened while the screen is up, and
  // Leave() must still send the OnInspect that matches the one from Open().
  const bool isLocked_;
  GlowLights lights_;
  bool hasHappinessChanged_ = false;  // some happiness has changed in this frame
  base::Subscription happinessSubscription_;
  engine::Ref<engine::SceneObject> bubbleAnchor_;
};
}  // namespace

BuildingInspectController::BuildingInspectController(CityRoot& root, TileCoordinates tile)
    : InspectScreen(root, screens::kBuilding, {pieces::kTopBar}),
      tile_(tile),
      isLocked_(!root.LandSubdivisionSystem->IsUnlocked(tile.index)),
      lights_(root, *this) {}

// Highlights the buildings a park makes happy, and the streets between.
void BuildingInspectController::highlight() {
  const GameboardModel& board = *root_.GameboardModel;
  // Comes first, because a building lit by an earlier call may no longer be reached.
  root_.ShownBoard->buildings.RestoreAllMaterials();
  const auto reachedTiles = root_.HappinessSystem->GetCoords(tile_);
  // A tile that spreads no happiness has nothing to light, but lights from an earlier call still
  // have to end.
  if (reachedTiles.empty()) return lights_.End();
  for (const auto& [tileIndex, strength] : reachedTiles) {
    if (board.happinessTargets.contains(tileIndex) || board.happinessSources.contains(tileIndex))
      root_.ShownBoard->buildings.SwapMaterials(TileCoordinates(tileIndex), MaterialMapType::BRIGHT);
  }
  // One divided by the speed is the time for one tile: at 4 tiles per second, 0.25 seconds are
  // added to the delay. A speed of 0 adds nothing instead of dividing by zero.
  const float speed = root_.ProtoDB->SettingAsFloat("happinessTilesPerSecond");
  lights_.Begin(GlowOfPark(board, *root_.HappinessSystem, tile_),
                root_.ProtoDB->SettingAsFloat("happinessDelaySeconds") + (speed > 0 ? 1 / speed : 0));
}

BuildingInspectController::Light BuildingInspectController::LitArea() {
  if (std::exchange(hasHappinessChanged_, false)) highlight();  // once per frame, however many changes
  const TilePtr data = root_.GameboardModel->Get(tile_);
  // When the building has gone, the area is its first tile alone: tile (3, 5) gives the middle
  // (3.5, 5.5) and sides of 1.
  if (!data) return {{static_cast<float>(tile_.x) + 0.5f, static_cast<float>(tile_.y) + 0.5f}, {1, 1}};
  const Footprint ground(data->Building(*root_.ProtoDB), data->Rotation);
  return {{static_cast<float>(tile_.x) + ground.CentreX(), static_cast<float>(tile_.y) + ground.CentreZ()},
          {ground.x, ground.z}};
}

void BuildingInspectController::Open() {
  const TilePtr data = root_.GameboardModel->Get(tile_);
  if (!data) return Close();
  if (InspectPanelViewModel* panel = Panel()) {
    panel->ShowBuilding(*this, root_, tile_);
    panel->ViewAllHappiness = [this] {
      Close();
      ShowHappinessInspect();
    };
    panel->NotifyPropertyChanged("ShouldShowHappiness");
  }
  const engine::SceneObject* roof = RoofAnchor(root_.ShownBoard->buildings.GetBuilding(tile_));
  const glm::vec2 middle = LitArea().middle;
  // A house that lies folded on its plot is about to rise to its full height.
  const float height = roof ? std::max(roof->transform().position().y, roof->transform().localPosition().y) : 0;
  // The middle is a point on the ground, so its second coordinate becomes z here, and the height
  // goes in between.
  const glm::vec3 anchor(middle.x, height, middle.y);
  moveCamera(anchor);
  TrackBuildingUse(root_.Systems->Session, data->Id.value_or(""), "click", "inspect");
  if (isLocked_) root_.LandSubdivisionSystem->OnInspect(tile_, true);
  if (ICritterView* critters = root_.Systems->CritterSystem->View()) critters->OnInspect(tile_);
  showBubble(anchor);
  happinessSubscription_ = root_.HappinessSystem->OnHappinessChanged.on(
      engine::safely([this](int32_t, int32_t) { hasHappinessChanged_ = true; }));
  // Set at the end because LitArea() also runs within Open(). The next call after opening then
  // does the first highlighting, without waiting for a change.
  hasHappinessChanged_ = true;
}

void BuildingInspectController::moveCamera(const glm::vec3& anchor) {
  LookAt(anchor);
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  // The taller the building, the less zoom lets it fit: a height of 4.1 gives 8.2 / 4.1 = 2.
  // Heights under 1 count as 1, which also avoids dividing by zero.
  const float currentZoom = camera.Zoom.Value(),
              wholeBuildingZoom = camera.ZoomToSee ? camera.ZoomToSee(0, kFittingTiles / std::max(1.0f, anchor.y)) : 1;
  const bool isSmall = LitArea().sides == glm::vec2(1);
  // Only buildings on a single tile are enlarged. A height of 0.5 gives 1.7, cut to 1.3; a height
  // of 1 gives 0.85, raised to 1. The lower bound of 0.1 covers an anchor at height 0, as without
  // a roof.
  const float enlargement =
      isSmall ? std::clamp(kSmallBuildingHeight / std::max(anchor.y, 0.1f), 1.0f, kMaxEnlarged) : 1;
  // A zoom of 0.5 aims for 0.88, while 1.0 would give 1.38 and is held at 1.14. The second limit
  // is relative to the present zoom and can be negative, so a tall building can make the camera
  // move back.
  camera.SetExtraZoom(std::min(ExtraZoomFor(std::min(currentZoom + kCloserZoom, kClosestZoom), enlargement),
                               wholeBuildingZoom - currentZoom),
                      kCameraMoveSeconds,
                      false);  // keeps a tower's foot in view
  camera.SetMinPitch(kSteepDegrees, kCameraMoveSeconds);
}

void BuildingInspectController::showBubble(const glm::vec3& anchor) {
  engine::SceneObject& anchorObject = engine::makeObject("Inspected", &root_.ShownBoard->root);
  anchorObject.transform().setPosition(anchor);
  bubbleAnchor_ = engine::Ref<engine::SceneObject>(anchorObject);
  GuitarPick& bubble = GuitarPick::Spawn(isLocked_ ? "InspectForSubdivision" : "InspectGuitarPickBuilding");
  bubble.Owner = bubble.Follow = bubbleAnchor_;
  // Leave() finds the bubble again by this layer, so it must be set here.
  bubble.SetLayer(*this);
  if (auto* viewModel = bubble.object().below<InspectBuildingViewModel>(engine::Search::All))
    viewModel->Initialize(*root_.Systems, tile_);
  enabledUI_.emplace_back(&bubble.object());
}

void BuildingInspectController::Leave() {
  root_.GameboardCameraSystem->SetMinPitch(0, kCameraMoveSeconds);
  happinessSubscription_.end();
  lights_.End();
  // The bubble follows the anchor, so it goes before the anchor is destroyed.
  GuitarPick::KillLayer(*this);
  if (bubbleAnchor_) engine::destroy(bubbleAnchor_);
  if (ICritterView* critters = root_.Systems->CritterSystem->View()) critters->OnInspect({});
  if (isLocked_) root_.LandSubdivisionSystem->OnInspect(tile_, false);
}

void BuildingInspectController::Cleanup() { root_.GameboardInputSystem->inspectCoords.SetValue({}); }

// The list shares ownership of the controller, so the caller has nothing to keep. Pass the first
// tile of the building, since the controller uses it as the corner from which the footprint is
// measured.
void ShowBuildingInspect(TileCoordinates tile) {
  ToDoList::Instance().Add(std::make_shared<BuildingInspectController>(ModelRoot::Instance(), tile));
}

}  // namespace game
