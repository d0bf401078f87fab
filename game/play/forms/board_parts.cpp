/*
 * Gives the objects of external board templates their behaviour: some publish state to bindings,
 * some turn a tap on a tile into a call on the model, and some move or turn their object each
 * frame. Road glow and the offered houses arrive through change events, while the arrow state is
 * polled. CityMembrane chooses a target on press and hands it the later click.
 */
#include "game/play/forms/board_parts.h"

#include "engine/motion/animator.h"
#include "engine/scene/frame_time.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/offered_houses.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/input/input_system.h"
#include "game/play/markers/building_markers.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/model_root.h"
#include "game/view/animation/procedural_motion.h"
#include "game/view/board/shown_board.h"

namespace game {

// ---- appearance

void RoadViewModel::onStarted() {
  Initialize();
  if (const ModelRoot* root = ModelRoot::Current(); root && root->ShownBoard) {
    const TileCoordinates own = TileAt(root->ShownBoard->root.transform(), transform().position());
    SetGlowLevel(root->ShownBoard->glow.LevelOf(own));
    listen(root->ShownBoard->glow.Changed, [this, own](TileCoordinates road, int32_t level) {
      if (road == own) SetGlowLevel(level);
    });
  }
  NotifyPropertyChanged("GetState");
}

// After levels 3 and then 0 the state is NORMAL and GetGlowLevel still gives 3. Both fields are
// set before the first notification, so a binding that reads them sees a matching pair.
void RoadViewModel::SetGlowLevel(int32_t level) {
  state_ = level < 1 ? State::NORMAL : State::GLOW;
  if (level >= 1) glowLevel_ = level;
  NotifyPropertyChanged("GetState");
  NotifyPropertyChanged("GetGlowLevel");
}

void RoadArrowsViewModel::onStarted() {
  Initialize();
  NotifyAllPropertiesChanged();
}

void RoadArrowsViewModel::onUpdate() {
  const RoadArrows* tool = engine::singleton<RoadArrows>.get();
  const State now = tool ? tool->GetState() : State::NONE;
  // ofTool_ holds what the tool last reported, apart from state_. A state set from elsewhere
  // therefore stays until the tool's own state changes, instead of being overwritten in the next
  // frame.
  if (std::exchange(ofTool_, now) != now) SetState(now);
}

void RoadArrowsViewModel::SetState(State state) {
  state_ = state;
  NotifyPropertyChanged("GetState");
}

// The result is not the distance itself: 1, 2 and 3 give 0, 1 and 2, while 0 gives 3. Anything
// else, such as the initial -1, gives 2, like distance 3.
int32_t WildernessViewModel::GetCityProximity() const {
  constexpr int32_t kProximityByDistance[] = {3, 0, 1, 2};
  return distance_ >= 0 && distance_ <= 3 ? kProximityByDistance[distance_] : 2;
}

// ---- taps

bool TapUnlockSubdivision::HandleTap(TileCoordinates coord) {
  return ModelRoot::Instance().LandSubdivisionSystem->TryUnlockSubdivision(coord);
}

bool TapShowSubdivisionPurchaseDialog::HandleTap(TileCoordinates coord) {
  const ProtoSubdivision* land = ModelRoot::Instance().LandSubdivisionSystem->GetSubdivision(coord.index);
  if (land) ShowSubdivisionPurchase(*land);
  return land;
}

bool TapUpgradeXp::HandleTap(TileCoordinates coord) {
  const ModelRoot& root = ModelRoot::Instance();
  const TilePtr tile = root.GameboardModel->Get(coord);
  const ProtoBuildingConstruction& plan =
      ProtoBuilding::Find(*root.ProtoDB, tile ? tile->Id.value_or("") : "").ConstructionData;
  // The null test must come first, since tile->Xp is read in the same condition. Reaching the
  // threshold is enough: with an UpgradeXp of 10, 9 is refused and 10 upgrades.
  if (!tile || plan.UpgradeTo.empty() || tile->Xp < plan.UpgradeXp) return false;
  root.BuildModeModel->UpgradeBuildingLevel(coord);
  return true;
}

void TapUpgradeXp::ForceCheckState() {
  const ModelRoot* root = ModelRoot::Current();
  auto* markers = root && root->ShownBoard ? root->ShownBoard->root.below<BuildingMarkers>() : nullptr;
  if (markers) markers->Refresh();
}

CityMembrane* CityMembrane::Instance() { return engine::singleton<CityMembrane>.get(); }
void CityMembrane::onCreated() { engine::singleton<CityMembrane> = this; }

// Keeps one entry per handler: adding a known one again only replaces its object.
void CityMembrane::AddHandler(engine::IClickHandler& handler, engine::Transform& transform) {
  const auto known = std::ranges::find(handlers_, &handler, [](const auto& one) { return one.first; });
  auto& entry = known == handlers_.end() ? handlers_.emplace_back() : *known;
  entry = {&handler, &transform.object()};
}

void CityMembrane::RemoveHandler(engine::IClickHandler& handler) {
  // Otherwise the click after a press could still reach the removed handler, as its object may
  // live on.
  if (selected_.first == &handler) selected_ = {};
  std::erase_if(handlers_, [&handler](const auto& one) { return one.first == &handler; });
}

void CityMembrane::OnPointerPressed(engine::PointerEvent& event) {
  selected_ = {};
  const engine::Camera* camera = engine::Camera::main();
  std::erase_if(handlers_, [](const Handler& one) { return !one.second; });
  // The limit starts as the radius in pixels, and each accepted handler lowers it to its own
  // distance. With tapRadius 0.1 and a width of 1000 it is 100: a handler at 80 is taken, then one
  // at 40 replaces it. A disabled handler does not lower it, so a farther enabled one can win.
  float least = camera ? tapRadius * camera->pixels().x : 0;
  for (const Handler& one : handlers_) {
    if (!camera) break;
    const glm::vec2 at(camera->worldToScreen(one.second->transform().position()));
    const float away = glm::distance(at, event.pressPosition);
    if (away < least && InputSystem::Instance().CheckEnabledUI(one.second.get())) least = away, selected_ = one;
  }
  if (!selected_.first) InputSystem::Instance().ReleaseTouch(&event, false);  // another handler may want it
}

void CityMembrane::OnPointerClicked(engine::PointerEvent& event) {
  // Tests the object, not the handler pointer: if the object went away between press and click,
  // the reference is empty and the raw pointer is not used.
  if (selected_.second) selected_.first->OnPointerClicked(event);
}

// ---- movement

void BlipBend::SetBend(int32_t bendIndex, int32_t delayIndex, int32_t count, float largestBend, float largestDelay) {
  const float delay = largestDelay / static_cast<float>(count) * static_cast<float>(delayIndex);
  // Index 0 stays in the middle and the others alternate outwards. With count 5 and a largestBend
  // of 30 there are 2 pairs and a step of 15, so indices 0 to 4 bend by 0, -15, 15, -30 and 30. A
  // single piece has no pair and goes straight.
  const int32_t pairs = (count + 1 - count % 2) / 2;
  const float step = pairs > 0 ? largestBend / static_cast<float>(pairs) : 0;
  const auto pair = static_cast<float>((bendIndex + 1) / 2);
  bend_ = bendIndex % 2 ? -step * pair : step * pair;
  from_ = transform().position();
  auto* end = object().get<SelfDestruct>();
  // The lifetime is read before the delay is added to it. With 1 second and a delay of 0.25 the
  // object lives 1.25 seconds and its clip runs at speed 0.8, stretched by the same factor.
  const float own = end ? end->seconds : 1;
  if (end) end->seconds += delay;
  duration_ = own + delay;
  if (auto* clip = object().get<engine::Animator>()) clip->speed = own / duration_;
}

void BlipBend::onUpdate() {
  if (!from_) return;
  time_ += engine::frameSeconds();
  // The arc runs a quarter ahead of the sideways movement: the height begins at 0.75 of
  // extraHeight_, peaks at a share of 0.25 and is back to 0 from 0.75 on.
  const float share = std::clamp(time_ / duration_, 0.0f, 1.0f), arc = std::min(share + 0.25f, 1.0f);
  const engine::Camera* camera = engine::Camera::main();
  const glm::vec3 aside = camera ? camera->transform().right() : glm::vec3(1, 0, 0);
  transform().setPosition(*from_ + aside * (share * bend_) + glm::vec3(0, extraHeight_ * 4 * arc * (1 - arc), 0));
}

void GameboardCameraFacingBillboard::onLateUpdate() {
  // Uses the camera's direction instead of its position, so all these objects turn parallel to
  // each other.
  if (const engine::Camera* camera = engine::Camera::main())
    transform().setRotation(engine::lookRotation(-camera->transform().forward()));
}

void FTUECupcakeMonitor::onCreated() {
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->Systems) return;
  listen(root->Systems->OfferedHouses->Changed, [this, &offers = *root->Systems->OfferedHouses] {
    if (offers.Houses().empty()) object().setActive(false);
  });
}

CameraRTController* CameraRTController::Instance() { return engine::singleton<CameraRTController>.get(); }
void CameraRTController::onCreated() {
  if (!engine::singleton<CameraRTController>) engine::singleton<CameraRTController> = this;
}
void CameraRTController::onLateUpdate() {
  if (Instance() == this) engine::graphicsQuality().alwaysSharpWorld = debugDisableRT;
}
void CameraRTController::onDestroyed() {
  // Only the registered instance resets the flag, so removing a duplicate does not undo the active
  // one's setting.
  if (engine::singleton<CameraRTController>.getUntilRemoved() != this) return;
  engine::graphicsQuality().alwaysSharpWorld = false;
}

RenderTargetCamera* RenderTargetCamera::Instance() { return engine::singleton<RenderTargetCamera>.get(); }
void RenderTargetCamera::onCreated() { engine::singleton<RenderTargetCamera> = this; }

void RegisterBoardParts() {
  engine::registerComponents<RoadViewModel, RoadArrowsViewModel, WildernessViewModel, TapUnlockSubdivision,
                             TapShowSubdivisionPurchaseDialog, TapUpgradeXp, BlipBend, GameboardCameraFacingBillboard,
                             FTUECupcakeMonitor, KeepSceneAlive, RenderTextureCameraSettings, CityMembrane,
                             RenderTargetCamera, CameraRTController>();
}

}  // namespace game
