/*
 * Carries one building in the hand until it is placed, merged, swapped, stored or returned.
 * Touches change the target tile in held_, which answers what a drop there would do; refresh()
 * publishes the answers and clears settled_. onUpdate() moves the model towards its place, and on
 * arrival arrive() sets the button states and either waits for the player or confirms. Results
 * change phase_ before the screen applies the plan or closes, and the isInHand() checks drop
 * touches and answers that come later.
 */
#include "game/play/merge/merge_handle.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <set>

#include "base/data/per_run.h"
#include "engine/device/input.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/pointer/pick.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/happiness/happiness_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/building_stat.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/merge/build_tip.h"
#include "game/play/merge/loss_questions.h"
#include "game/play/merge/merge_controller.h"
#include "game/play/merge/merge_sequence.h"
#include "game/play/merge/refusal.h"
#include "game/play/merge/tool_callouts.h"
#include "game/play/quests/quest_hints.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board_touch.h"
#include "game/view/building_model.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/global_shader_manager.h"
#include "game/view/grow.h"
#include "game/view/life/mood.h"
#include "game/view/roof_height.h"
#include "game/view/shown_board.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {
// Height above the ground while it moves or covers something, and where it can stay; speed of the change.
constexpr float kHoverHeight = 0.7f, kRestHeight = 0.15f, kRiseRate = 12;
constexpr float kFollowShare = 0.125f;       // of the distance, per step
constexpr float kRefusedColourShare = 0.5f;  // share of its colours where it cannot be placed
constexpr float kArrivedTiles = 0.01f;
// A moving building leans: degrees for each tile per second, and how quickly it follows a change.
constexpr float kLeanPerSpeed = 2.2f, kMostLeanDegrees = 13, kLeanRate = 9;
}  // namespace

// Moves in fixed steps of 1/60 s and keeps the remaining time for the next call, so the motion
// does not depend on the frame rate. With a share of 0.125, an offset of one tile is 0.875 after
// one step and falls below 0.01 after 35 steps, about 0.6 s; then the place becomes exactly the
// target. A share of 1 gets there in a single step. A frame shorter than a step may move nothing.
bool Follower::Step(float seconds, glm::vec2& place, glm::vec2 target, float power) {
  constexpr float kStepSeconds = 1.0f / 60;
  glm::vec2 offset = place - target;
  for (time += seconds; time >= kStepSeconds; time -= kStepSeconds) offset *= 1 - power;
  const bool arrived = glm::dot(offset, offset) < kArrivedTiles * kArrivedTiles;
  place = arrived ? target : target + offset;
  return arrived;
}

MergeHandleViewModel* MergeHandleViewModel::Active() { return engine::singleton<MergeHandleViewModel>.get(); }

// The object belongs to the board's scene, the handle takes over `held`, and the screen is
// referred to weakly. begin() needs these fields, so it runs last.
MergeHandleViewModel& MergeHandleViewModel::Make(MergeController& screen, ModelRoot& root,
                                                 std::unique_ptr<HeldBuilding> held, std::optional<glm::vec2> place) {
  SceneObject& object = engine::makeObject("Held", &root.ShownBoard->root);
  auto& handle = object.add<MergeHandleViewModel>();
  handle.screen_ = screen.weak_from_this();
  handle.root_ = &root;
  handle.held_ = std::move(held);
  handle.begin(place);
  return handle;
}

// The pick box and heldGround_ have to exist before updateFootprint(): it resizes the box and
// calls refresh(), which does nothing without heldGround_. placeModel(0) puts the object in its
// place without advancing its height, so that it is right before the first update.
void MergeHandleViewModel::begin(std::optional<glm::vec2> place) {
  engine::singleton<MergeHandleViewModel> = this;
  root_->GameboardCameraSystem->Press();  // stops following anything
  focusBefore_ = root_->GameboardCameraSystem->FocusPoint.Value();
  place_ = unsnappedPlace_ = place.value_or(MiddleAt(*held_, held_->Target()));
  footprintCentre_ = MiddleAt(*held_, held_->Target());
  const BoardModels models = BoardModelsOf(*root_);
  model_ = MakeBuilding(models, held_->Data(), {}, object());
  if (model_) {
    model_->transform().setLocalPosition({0, 0, 0});
    if (!held_->IsNew() && ProtoBuilding::Find(*root_->ProtoDB, held_->Data().Id.value_or("")).AffectedByHappiness())
      Mood::Furnish(*model_, root_->HappinessSystem->GetHappiness(held_->Origin().index));
    MaterialMapper::Instance().RemapMaterials(*model_, MaterialMapType::BEND);
  }
  heldGround_ = std::make_unique<HeldGround>(*root_, *held_, screen_);
  object().add<engine::PickBox>();
  Initialize();
  listen(root_->GameboardModel->GetInventoryObservable(kCoin).Changed, [this] {
    const int32_t coins = root_->GameboardModel->GetInventoryObservable(kCoin).Value();
    // The rules are worked out again only if the new amount makes a difference to the held
    // building. Once a merge has begun, held_ may already have been handed on.
    if (IsMerging() || !held_ || !held_->NeedsRefresh(coins)) return;
    held_->Refresh();
    refresh();
  });
  // A matching building below may be finished or removed meanwhile.
  listen(root_->GameboardModel->TilesChanged, [this] { cityChanged_ = true; });
  listen(root_->GameboardInputSystem->OnClick, [this](TileCoordinates tile) { moveToTap(tile); });
  listen(isResting.Changed, [] {
    if (QuestHints* hints = QuestHints::Instance()) hints->SetHints();
  });
  if (model_) roof_ = HeightOfRoof(*model_);
  updateFootprint();
  showBubbles();
  refresh();
  placeModel(0);
  if (held_->IsNew()) GrowIn(object());
}

// The effect becomes a child of the handle and is stretched to the footprint: for a building of 2
// by 3 tiles its scale is (2, 1, 3). An empty name, or one that yields nothing to load, has no
// effect.
void MergeHandleViewModel::SetVfxPrefab(const std::string& effect) {
  const auto original = effect.empty() ? Ref<SceneObject>() : engine::load<SceneObject>(effect);
  if (!original) return;
  SceneObject& made = engine::copy(*original, &object(), engine::Attach::Fresh);
  made.transform().setLocalScale({held_->Width(), 1, held_->Depth()});
}

void MergeHandleViewModel::showBubbles() {
  const auto screen = screen_.lock();
  const auto spawn = [&](const char* id, const char* name, float height, std::function<bool()> shown) {
    SceneObject& anchor = engine::makeObject(name, &object());
    anchor.transform().setLocalPosition({0, height, 0});
    GuitarPick& bubble = GuitarPick::Spawn(id);
    bubble.Owner = object();
    bubble.Follow = anchor;
    if (screen) bubble.SetLayer(*screen);
    bubble.isVisible = std::move(shown);
    return &bubble;
  };
  // A building just lifted rests for one frame before the finger drags it: no time to show buttons.
  GuitarPick* tools = spawn("FrostingGuitarPick", "FrostingTarget", -kHoverHeight, [this, restingFrames = 0]() mutable {
    // The count lives in the function itself and starts again when the building moves or merges;
    // the buttons appear at the third query in a row that finds it at rest.
    restingFrames = isResting.Value() && !IsMerging() ? restingFrames + 1 : 0;
    return restingFrames > 2;
  });
  // Kept so that placeModel() can lower this anchor by the current height: the buttons stay on the
  // ground while the building floats.
  foot_ = tools->Follow;
  if (auto* view = tools->object().below<FrostingToolViewModel>(engine::Search::All)) view->Initialize(*this);
  // A new building gets no merging bubble, so panel_ stays empty and refresh() has to check it.
  if (held_->IsNew()) return;
  const SceneObject* roof = model_ ? model_->find("CoinAnchor") : nullptr;
  const float high = roof ? roof->transform().localPosition().y : 0.5f;
  GuitarPick* merging =
      spawn("MergingGuitarPick", "MergeTarget", high, [this] { return isHoveringAndCanMerge.Value() && !IsMerging(); });
  if (auto* view = merging->object().below<MergingToolViewModel>(engine::Search::All)) view->Initialize(*root_, *this);
  panel_ = engine::Ref<MergePanelViewModel>(merging->object().below<MergePanelViewModel>(engine::Search::All));
}

// ---- the ground below

void MergeHandleViewModel::updateFootprint() {
  auto* box = object().get<engine::PickBox>();
  box->centre = {0, 0.4f, 0};
  box->size = {static_cast<float>(held_->Width()), 1.2f, static_cast<float>(held_->Depth())};
  if (model_) model_->transform().setLocalEuler({0, YawOf(held_->Rotation()), 0});
  refresh();
}

// Publishes what held_ answers now; needed after a change of tile, rotation, coins or board.
// CanMerge() can be true while there are no merge targets, when the twin cannot be paid for, hence
// the separate canAfford. Clearing settled_ makes onUpdate() call arrive() again, which brings the
// buttons up to date.
void MergeHandleViewModel::refresh() {
  if (IsMerging() || !heldGround_) return;
  heldGround_->Refresh();
  numMergeTargets.SetValue(heldGround_->GroupSize());
  isHoveringAndCanMerge.SetValue(held_->CanMerge());
  canAfford.SetValue(!held_->MergeTargets().empty());
  if (panel_ && held_->CanMerge()) panel_->Initialize(*root_, *this, held_->Target());
  BuildTipViewModel::Refresh();
  updateFade();
  settled_ = false;
}

void MergeHandleViewModel::updateFade() {
  // faded_ takes the new state while its old one is compared, so the materials are changed only
  // when the fit changes. The mapping in use is taken back before the other one is applied.
  if (!model_ || std::exchange(faded_, !held_->Fits()) == !held_->Fits()) return;
  MaterialMapper& looks = MaterialMapper::Instance();
  looks.RestoreMaterials(*model_, faded_ ? MaterialMapType::BEND : MaterialMapType::FADE);
  looks.RemapMaterials(*model_, faded_ ? MaterialMapType::FADE : MaterialMapType::BEND);
  engine::setValue(*model_, "_Fade", faded_ ? kRefusedColourShare : 1.0f);
}

// ---- touches

std::optional<glm::vec2> MergeHandleViewModel::groundAt(glm::vec2 point) const {
  const auto& camera = UIContext::Instance().CityCamera;
  if (!camera) return std::nullopt;
  const engine::Ray ray = camera->ray(point);
  // A level or rising ray does not meet the ground ahead, and a tiny slope would divide by almost
  // zero. For a camera 10 above the ground and a slope of -0.5, the hit below is 20 ray lengths
  // away.
  if (ray.direction.y > -0.001f) return std::nullopt;
  const glm::vec3 hit =
      root_->ShownBoard->root.transform().toLocal(ray.from - ray.direction * (ray.from.y / ray.direction.y));
  float x = hit.x, z = hit.z;
  root_->GameboardModel->ConstrainTapCoord(x, z);
  return glm::vec2(x, z);
}

bool MergeHandleViewModel::isUnder(glm::vec2 point) const {
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(point, hits);
  return std::ranges::any_of(hits, [&](const engine::Hit& hit) { return hit.object.get() == &object(); });
}

void MergeHandleViewModel::OnDragStarted(engine::PointerEvent& event) {
  // With two fingers, one may stay down far from the building after it was returned.
  if (!isInHand() || (dragged_ && !isUnder(event.pressPosition))) return;
  isResting.SetValue(false);
  refusedAt_.reset();
  // Grabbed at ground (4.6, 5.3), a building with its centre at (5, 5) gets the offset (0.4,
  // -0.3); with the finger at (7, 5), its centre is then wanted at (7.4, 4.7).
  const auto ground = groundAt(event.pressPosition);
  // A stored building is centred on the finger; one from the board keeps the point where it was grabbed.
  grabOffset_ = ground && !(held_->IsNew() && !dragged_) ? place_ - *ground : glm::vec2(0);
  dragging_ = dragged_ = true;
  wasMovedByTap_ = false;
  root_->GameboardCameraSystem->Press();
}

// The tile where the building would be put down. Usually this is the ground under the building, not under the finger:
// the finger holds the roof, and the ground seen there belongs to the next tile. But the floating building seems to
// cover what is behind that ground. If this is a matching building, or the finger points at one, the player means that,
// unless the finger is on the ground below the building, too.
TileCoordinates MergeHandleViewModel::targetTileAt(glm::vec2 finger, glm::vec2 ground) const {
  // Finds the first tile of the nearest fit: a building 2 tiles wide with its middle at 5.4 begins
  // at 4.9, so on tile 4, and from 5.5 on tile 5. The cast alone would round negative values up,
  // towards zero.
  const auto tileBelow = [&](glm::vec2 middle) {
    const glm::vec2 first = middle - 0.5f * glm::vec2(held_->Width() - 1, held_->Depth() - 1);
    return TileCoordinates(static_cast<int32_t>(std::floor(first.x)), static_cast<int32_t>(std::floor(first.y)));
  };
  const TileCoordinates below = tileBelow(unsnappedPlace_);
  const auto& camera = UIContext::Instance().CityCamera;
  const glm::vec2 inside = ground - glm::vec2(below.x, below.y);
  const bool pointsThere = std::min(inside.x, inside.y) >= 0 && inside.x < static_cast<float>(held_->Width()) &&
                           inside.y < static_cast<float>(held_->Depth());
  // The tile below wins if the finger is on its ground, if it is the origin, or if a twin is
  // there. Past this line, `below` is known to hold no match.
  if (pointsThere || below == held_->Origin() || held_->MatchesAt(below) || !camera) return below;
  const BoardModels models = BoardModelsOf(*root_);
  const auto pointed = TouchedHouse(camera->ray(finger), *root_->ShownBoard, models);
  if (pointed && held_->MatchesAt(*pointed)) return *pointed;
  constexpr float kCoversTiles = 0.5f;  // between their centres on the screen
  const glm::vec3 floats =
      root_->ShownBoard->root.transform().toWorld({unsnappedPlace_.x, kHoverHeight, unsnappedPlace_.y});
  // The middle is projected to the screen at hover height and followed from there to the ground,
  // which gives the spot that the floating building hides.
  const auto covered = groundAt(glm::vec2(camera->worldToScreen(floats)));
  const TileCoordinates hidden = covered ? tileBelow(*covered) : below;
  // `covered` may be empty, but then `hidden` equals `below`, which has no match, so the test ends
  // before `covered` is read.
  return held_->MatchesAt(hidden) && glm::distance(*covered, MiddleAt(*held_, hidden)) < kCoversTiles ? hidden : below;
}

void MergeHandleViewModel::OnDragMoved(engine::PointerEvent& event) {
  if (!dragging_) return;
  const auto ground = groundAt(event.position);
  if (!ground) return;
  // Set before targetTileAt(), which works from this place and not from place_, as that one may
  // lag behind or stick to a tile.
  unsnappedPlace_ = *ground + grabOffset_;
  const TileCoordinates tile = targetTileAt(event.position, *ground);
  if (!(tile == held_->Target())) {
    held_->MoveTo(tile);
    refresh();
    isOverTwin_ = held_->CanMerge() && event.delta != glm::vec2(0);
  }
  // The board does not slide away below a building that has arrived. One that passes while the finger rests at the edge
  // does not stop it.
  if (!isOverTwin_) ScrollAtEdge(*root_, event);
}

void MergeHandleViewModel::OnDragStopped(engine::PointerEvent&) {
  if (!dragging_) return;
  // Cleared before Interrupt(), whose releaseCamera() would otherwise end the camera's drag a
  // second time. With settled_ false, onUpdate() calls arrive() once the building has reached its
  // place, and that decides what the drop does.
  dragging_ = false;
  root_->GameboardCameraSystem->EndDrag();
  settled_ = false;
  const auto touches = engine::input().touches();
  const bool takenAway = std::ranges::any_of(
      touches, [](const engine::Touch& touch) { return touch.phase == engine::TouchPhase::Cancelled; });
  if (takenAway) Interrupt();
}

// Otherwise the camera would seem to be held by a finger until the next touch.
void MergeHandleViewModel::releaseCamera() {
  if (std::exchange(dragging_, false)) root_->GameboardCameraSystem->EndDrag();
}

void MergeHandleViewModel::Interrupt() {
  if (!isInHand()) return;
  // A new building over a usable place stays there; otherwise the building returns to its origin.
  const bool waitsForPlayer =
      held_->IsNew() && held_->DropOutcome() != HeldBuilding::Drop::Nothing;  // for the player's tick
  releaseCamera();
  if (!waitsForPlayer) held_->MoveTo(held_->Origin());
  unsnappedPlace_ = MiddleAt(*held_, held_->Target());
  refresh();
  // A new building may have been offered a place that was out of sight.
  BringReturnedIntoView(*root_, unsnappedPlace_, held_->IsNew() ? unsnappedPlace_ : focusBefore_);
}

void MergeHandleViewModel::onPaused(bool paused) {
  if (paused) Interrupt();
}

void MergeHandleViewModel::moveToTap(TileCoordinates tile) {
  if (!isInHand() || dragging_ || tile == held_->Target()) return;
  isResting.SetValue(false);
  refusedAt_.reset();
  // Lowers the price from which NeedsConfirmation() makes a merge wait, until the next drag.
  wasMovedByTap_ = true;
  held_->MoveTo(tile);
  unsnappedPlace_ = MiddleAt(*held_, tile);
  refresh();
  RaiseAudio("Move");
  if (const auto puff = engine::load<SceneObject>("effects/puff")) {  // marks the new place
    SceneObject& made = engine::copy(*puff, &root_->ShownBoard->root, engine::Attach::Fresh);
    made.transform().setLocalPosition({unsnappedPlace_.x, 0.1f, unsnappedPlace_.y});
  }
}

// ---- each frame

void MergeHandleViewModel::onUpdate() {
  if (!isInHand() || !held_) return;
  if (std::exchange(cityChanged_, false)) held_->Refresh(), refresh();  // once, however many tiles have changed
  const auto seconds = static_cast<float>(engine::frameTime().delta);
  const glm::vec2 before = place_, snapped = MiddleAt(*held_, held_->Target());
  const BuildModeModel::SnapRules& rules = root_->BuildModeModel->DragSnappingRules();
  // Merge targets are twins that can be paid for, so they are asked about first; CanMerge() alone
  // then means a twin that is too expensive. Where the rule says not to snap, a dragged building
  // follows the finger; in the other cases it glides to the middle of the target.
  const bool snaps = !held_->MergeTargets().empty() ? rules.MatchingBuildingCanAfford
                     : held_->CanMerge()            ? rules.MatchingBuildingCannotAfford
                     : held_->CanSwap()             ? rules.NonMatchingBuilding
                                                    : rules.EmptyPlot;
  const bool followsFinger = dragging_ && !snaps;
  const bool arrived =
      follow_.Step(seconds, place_, followsFinger ? unsnappedPlace_ : snapped, followsFinger ? 1 : kFollowShare);
  const bool fits = held_->DropOutcome() != HeldBuilding::Drop::Nothing;
  // While it is dragged over a place that would refuse it, the marked ground follows the finger;
  // otherwise it lies at the target.
  footprintCentre_ = fits || !dragging_ ? snapped : unsnappedPlace_;
  // The speed divides by the time, so a frame of 0 s is left out. One tile in 0.1 s is 10 tiles
  // per second and would lean 22 degrees; the vector is shortened to 13, which keeps its
  // direction.
  if (seconds > 0) {
    const glm::vec2 wanted = (place_ - before) / seconds * kLeanPerSpeed;
    const float length = glm::length(wanted);
    const glm::vec2 bounded = length > kMostLeanDegrees ? wanted * (kMostLeanDegrees / length) : wanted;
    // At 60 frames per second this closes 0.15 of the gap; the limit of 1 keeps a long frame from
    // overshooting.
    lean_ += (bounded - lean_) * std::min(1.0f, kLeanRate * seconds);
  }
  placeModel(seconds);
  heldGround_->Lean(seconds);
  if (arrived && !dragging_ && !settled_) arrive();
}

void MergeHandleViewModel::placeModel(float seconds) {
  // It comes down only when it would cover nothing: a twin, a swap or a building to be replaced
  // keeps it floating.
  const bool restsOnGround = isResting.Value() && !isHoveringAndCanMerge.Value() && !canSwap.Value() && held_ &&
                             held_->Fits() && held_->Replaced().empty();
  height_ += ((restsOnGround ? kRestHeight : kHoverHeight) - height_) * std::min(1.0f, kRiseRate * seconds);
  transform().setLocalPosition({place_.x, height_, place_.y});
  if (foot_) foot_->transform().setLocalPosition({0, -height_, 0});
  transform().setLocalEuler({lean_.y, 0, -lean_.x});
  heldGround_->Place(footprintCentre_);
  const glm::vec2 offset = footprintCentre_ - place_;
  GlobalShaderManager::Instance().SetFootprintOffset({offset.x, 0, offset.y});
  const auto screen = std::static_pointer_cast<MergeController>(screen_.lock());
  if (!screen || !held_) return;
  screen->SetPosition(transform().position());
  screen->SetFootprint(static_cast<int32_t>(held_->Width()), static_cast<int32_t>(held_->Depth()));
}

// Runs again after refresh() or the end of a drag has cleared settled_. A building from the board
// is confirmed at once, which places it, merges it or reports a refusal, unless it is at its
// origin, would swap, or NeedsConfirmation(). A new one waits for the player and is confirmed here
// only to report a refusal after a drag. refusedAt_ keeps later refreshes from repeating a refusal
// for the same tile.
void MergeHandleViewModel::arrive() {
  // Set first, since updateStates() derives isResting from it.
  settled_ = true;
  updateStates();
  const bool refused = held_->DropOutcome() == HeldBuilding::Drop::Nothing;
  if (refused && refusedAt_ == held_->Target()) return;  // already reported
  refusedAt_ = refused ? std::optional(held_->Target()) : std::nullopt;
  const bool waitsForPlayer = held_->IsNew()
                                  ? !refused || !dragged_
                                  : held_->Target() == held_->Origin() || canSwap.Value() || NeedsConfirmation();
  if (!waitsForPlayer) ConfirmButton();
}

// Results of costly merges that the player has confirmed: there is no need to ask again.
static base::PerRun<std::set<std::string>> confirmedCostly;
constexpr int32_t kHighPriceCoins = 1000;  // no merge below this price waits

bool MergeHandleViewModel::costsAtLeast(int32_t coins) const {
  if (!isInHand() || held_->DropOutcome() != HeldBuilding::Drop::Merge) return false;
  const ProtoBuilding* better =
      ProtoBuilding::Find(*root_->ProtoDB, held_->Data().Id.value_or("")).GetUpgradeTo(*root_->ProtoDB);
  // The higher limit counts, so passing 0 still means 1000 coins. Without an upgrade, or once this
  // result has been confirmed, the price does not matter.
  return better && held_->MergeCost() >= std::max(kHighPriceCoins, coins) && !confirmedCostly->contains(better->id);
}

bool MergeHandleViewModel::IsCostly() const {
  return costsAtLeast(root_->GameboardModel->GetInventoryObservable(kCoin).Value() / 2);
}

// With 5000 coins, a merge for 1500 is below the limit of 2500 and goes ahead after a drag, but it
// waits after a tap, where 1000 is enough. A merge for 2500 waits in both cases.
bool MergeHandleViewModel::NeedsConfirmation() const { return IsCostly() || (wasMovedByTap_ && costsAtLeast(0)); }

void MergeHandleViewModel::updateStates() {
  const HeldBuilding::Drop drop = held_->DropOutcome();
  canSwap.SetValue(drop == HeldBuilding::Drop::Swap);
  const bool overTwin = held_->CanMerge() && held_->FindObstacle() != HeldBuilding::Obstacle::Lesson;
  canRotate.SetValue(!overTwin);  // even if the merge is too expensive
  canConfirm.SetValue(drop == HeldBuilding::Drop::Move || NeedsConfirmation());
  canStore.SetValue(held_->Data().ZoneType(*root_->ProtoDB) == ZoneType::FROSTING);
  canCancel.SetValue(!held_->IsNew());
  isResting.SetValue(settled_ && !dragging_ && !IsMerging());
}

// ---- results

void MergeHandleViewModel::track(const char* what, const base::OptText& family, int64_t value) const {
  TrackBuildingUse(*root_, held_->Data().Id.value_or(""), what, family, value);
}

static const char* refusalKey(HeldBuilding::Obstacle obstacle) {
  switch (obstacle) {
    case HeldBuilding::Obstacle::None:
      return "";
    case HeldBuilding::Obstacle::Coins:
      return "NotEnoughCoinFlyoff";
    case HeldBuilding::Obstacle::Land:
      return "LandLocked";
    case HeldBuilding::Obstacle::Ground:
      return "PlaceTaken";
    case HeldBuilding::Obstacle::Unfinished:
      return "TwinUnfinished";
    case HeldBuilding::Obstacle::Lesson:
      return "PlaceNotNow";
  }
  return "";
}

void MergeHandleViewModel::ConfirmButton() {
  if (!isInHand()) return;
  const auto screen = std::static_pointer_cast<MergeController>(screen_.lock());
  if (!screen) return;
  // Decided by what a drop would do right now: where nothing is possible the reason is shown, a
  // merge has its own path, and a move or swap is put down, after a question if it would cost a
  // building.
  switch (held_->DropOutcome()) {
    case HeldBuilding::Drop::Nothing: {
      // The price is already shown above the city, and in red over the matching building.
      if (held_->FindObstacle() == HeldBuilding::Obstacle::Coins && MergeOutlook(*root_).IsHopeless())
        return RaiseAudio("No");
      return ShowRefusal(root_->ShownBoard, held_->Target(), refusalKey(held_->FindObstacle()));
    }
    case HeldBuilding::Drop::Merge:
      return MergeButton();
    default:
      if (replacesBuilding())
        return AskToReplace(NamesOfReplaced(*root_->ProtoDB, *held_), [self = Ref<MergeHandleViewModel>(*this)] {
          if (self) self->replace();
        });
      putDown(*screen);
      screen->Close();
  }
}

// Roads are cheap and quickly laid again.
bool MergeHandleViewModel::replacesBuilding() const {
  return std::ranges::any_of(held_->Replaced(), [this](const TilePtr& gone) {
    return gone->Id != held_->Data().Id && gone->ZoneType(*root_->ProtoDB) != ZoneType::ROAD &&
           ProtoBuilding::Find(*root_->ProtoDB, gone->Id.value_or(""))
                   .GetCost(*root_->ProtoDB, *root_->GameboardModel->Blob()) > 0;
  });
}

// Runs when the question is answered, which may be much later, so the outcome is checked again:
// the city may have changed meanwhile.
void MergeHandleViewModel::replace() {
  const auto screen = std::static_pointer_cast<MergeController>(screen_.lock());
  if (!isInHand() || !screen || held_->DropOutcome() != HeldBuilding::Drop::Move) return;
  putDown(*screen);
  screen->Close();
}

void MergeHandleViewModel::MergeButton() {
  const auto screen = std::static_pointer_cast<MergeController>(screen_.lock());
  if (!isInHand() || !screen || held_->DropOutcome() != HeldBuilding::Drop::Merge) return;
  // Has to come before phase_ changes, because costsAtLeast() expects a building in the hand. The
  // result's id is remembered, so later merges with the same result do not wait.
  if (NeedsConfirmation())
    confirmedCostly->insert(
        ProtoBuilding::Find(*root_->ProtoDB, held_->Data().Id.value_or("")).ConstructionData.UpgradeTo);
  // The group size comes from heldGround_, so it is reported before that is released below.
  track("merge", std::to_string(heldGround_->GroupSize()));
  track("apply", {}, heldGround_->GroupSize());
  phase_ = Phase::Merges;
  releaseCamera();  // another finger may still carry the building
  isResting.SetValue(false);
  heldGround_.reset();
  screen->HideTip();
  root_->ShownBoard->merge.ClearMergeHighlights();
  // The held building is passed on to the merge animation, so held_ may be empty from then on;
  // onUpdate() and placeModel() check for that.
  screen->CarryOut([this](BuildModeModel::Done done) {
    PlayMerge(*root_, std::move(held_), model_, std::move(done));
    return true;
  });
  screen->Close();
}

void MergeHandleViewModel::SwapButton() {
  if (isInHand() && held_->DropOutcome() == HeldBuilding::Drop::Swap) ConfirmButton();
}

// Wait a frame, until the board has changed.
static engine::Routine warnIfCutOff(const ModelRoot& root, TileCoordinates tile) {
  co_yield engine::NextFrame{};
  if (IsCutOff(*root.ProtoDB, *root.GameboardModel, tile)) ShowRefusal(root.ShownBoard, tile, "BuildZoneError");
}

// Wait a frame, so that the confirming touch has ended. The camera may have followed the building to the edge of the
// town; unless the player takes out the next one, it returns before it makes sure that the building is visible.
static engine::Routine showPlaced(const ModelRoot& root, TileCoordinates tile, float roof) {
  co_yield engine::NextFrame{};
  if (!root.BuildModeModel->IsBuildPanel.Value()) {
    FillViewWithTown(root);
    co_yield engine::Seconds{1};
  }
  BringIntoView(root, tile, roof, true);
}

void MergeHandleViewModel::putDown(MergeController& screen) {
  // Kept in a variable, because cancelling the preview and adding to the plan may change the
  // outcome.
  const bool swaps = held_->DropOutcome() == HeldBuilding::Drop::Swap;
  if (swaps) {
    const TilePtr other = root_->GameboardModel->Get(held_->Target());
    track("swap", other ? other->Id : base::OptText());
    heldGround_->CancelSwapPreview();  // the rules need the actual board
  } else if (!(held_->Target() == held_->Origin())) {
    track("move");
  }
  phase_ = Phase::Ended;
  const glm::vec3 from = transform().localPosition();
  const bool returnsHome = !held_->IsNew() && held_->Target() == held_->Origin();
  // Set down where it came from, the building is lowered with the object that the board already
  // shows. Otherwise the one that appears at the target starts from the hand's position.
  SceneObject* same = returnsHome ? root_->ShownBoard->city.GetBuilding(held_->Origin()) : nullptr;
  if (same)
    root_->ShownBoard->city.AnimateLowering(held_->Origin(), *same, from);
  else
    AnimateNextBuilding(*root_, held_->Target(), {.from = from, .paints = false});
  // The other building goes to the held one's origin, 0.05 s later. Both animations are announced
  // before Apply() changes the city.
  if (swaps)
    AnimateNextBuilding(
        *root_, held_->Origin(),
        {.from = glm::vec3(MiddleAt(*held_, held_->Origin()).x, 0.5f, MiddleAt(*held_, held_->Origin()).y),
         .delay = 0.05f,
         .paints = false});
  held_->AddToPlan();
  // Started on the board and not on this handle, which may be gone by the next frame.
  if (held_->IsNew()) root_->ShownBoard->root.start(showPlaced(*root_, held_->Target(), roof_));
  screen.Apply(swaps);  // swapped buildings keep their construction progress
  root_->ShownBoard->root.start(warnIfCutOff(*root_, held_->Target()));
  if (swaps) root_->ShownBoard->root.start(warnIfCutOff(*root_, held_->Origin()));
}

// A new building stays if its current place is free. Any other one goes back: only the player may decide that it
// replaces something.
void MergeHandleViewModel::GiveWay() {
  if (!isInHand()) return;
  const auto screen = std::static_pointer_cast<MergeController>(screen_.lock());
  const bool isFree = held_->DropOutcome() == HeldBuilding::Drop::Move && held_->Replaced().empty();
  if (screen && held_->IsNew() && isFree) putDown(*screen);
  phase_ = Phase::Ended;
  engine::destroy(Ref<SceneObject>(object()));
}

void MergeHandleViewModel::CancelButton() {
  if (!isInHand()) return;
  phase_ = Phase::Ended;
  if (const auto screen = std::static_pointer_cast<MergeController>(screen_.lock())) screen->TryClose();
}

void MergeHandleViewModel::StoreButton() {
  if (!isInHand()) return;
  const TilePtr now = held_->IsNew() ? nullptr : root_->GameboardModel->Get(held_->Origin());
  // A new building has nothing on the board that could be lost, so it is stored without a
  // question.
  if (!now || !HasSomethingToLose(*now)) return store();
  AskToStore([self = Ref<MergeHandleViewModel>(*this)] {
    if (self) self->store();
  });
}

void MergeHandleViewModel::store() {
  if (!isInHand()) return;
  track("store");
  // A new building is not in the city yet, so closing without applying is enough.
  if (held_->IsNew()) return CancelButton();
  // Picking it up has already removed it from the plan, so the plan is right as it is; only the building below must be
  // restored.
  heldGround_->CancelSwapPreview();
  phase_ = Phase::Ended;
  const auto screen = std::static_pointer_cast<MergeController>(screen_.lock());
  if (!screen) return;
  screen->Apply();
  screen->Close();
}

void MergeHandleViewModel::RotateButton() {
  if (!isInHand()) return;
  track("rotate");
  RaiseAudio("Move");
  held_->Rotate();
  // Turning swaps width and depth: for 2 by 1 tiles, the middle moves from (1, 0.5) to (0.5, 1),
  // seen from the first tile.
  unsnappedPlace_ = MiddleAt(*held_, held_->Target());
  isResting.SetValue(false);
  updateFootprint();
}

void MergeHandleViewModel::onDestroyed() {
  // Another handle may have taken over by now; the camera and the screen's hand then belong to
  // that one and must be left alone.
  if (engine::singleton<MergeHandleViewModel>.getUntilRemoved() == this) {
    releaseCamera();
    if (const auto screen = std::static_pointer_cast<MergeController>(screen_.lock())) screen->OnHandEmptied();
  }
  GuitarPick::Kill(object());
  heldGround_.reset();
  ViewModelBase::onDestroyed();
}

}  // namespace game
