/*
 * Lets the player drag, tap, rotate and drop one held building, and turns the result into a move,
 * swap, merge, return or storing. Touches change the target in `held_`, and `refresh` then brings
 * ground, bubbles and model into line with it. `onUpdate` moves the model there, and `arrive` sets
 * the buttons once it has come to rest, or confirms at once if no decision is left to the player.
 * `ConfirmButton` leads to `putDown` or `MergeButton`, which hand the plan to the screen. `phase_`
 * records that the building has left the hand, so that later touches and dialogs have no effect.
 */
#include "game/play/tools/merge_handle.h"

#include <algorithm>
#include <set>

#include "base/data/per_run.h"
#include "engine/device/input.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/pointer/pick.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/tools/merge_gain.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/building_stat.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/loss_questions.h"
#include "game/play/tools/merge_controller.h"
#include "game/play/tools/merge_sequence.h"
#include "game/play/tools/refusal.h"
#include "game/play/tools/tool_callouts.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/colors/global_shader_manager.h"
#include "game/view/tween/grow.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

MergeHandleViewModel* MergeHandleViewModel::Active() { return engine::singleton<MergeHandleViewModel>.get(); }

// The component is created empty, so the screen, root and building must be set before `begin` uses
// them. The reference to the screen is weak: the handle does not keep it alive, and each use has
// to lock it.
MergeHandleViewModel& MergeHandleViewModel::Make(MergeController& screen, CityRoot& root,
                                                 std::unique_ptr<HeldBuilding> held, std::optional<glm::vec2> place) {
  SceneObject& object = engine::makeObject("Held", &root.ShownBoard->root);
  auto& handle = object.add<MergeHandleViewModel>();
  handle.screen_ = std::static_pointer_cast<MergeController>(screen.shared_from_this());
  handle.root_ = &root;
  handle.held_ = std::move(held);
  handle.begin(place);
  return handle;
}

void MergeHandleViewModel::begin(std::optional<glm::vec2> place) {
  engine::singleton<MergeHandleViewModel> = this;
  root_->GameboardCameraSystem->Press();  // stops following anything
  // Remembered before the camera follows the drag, so that the view can return when the building
  // goes back.
  focusBefore_ = root_->GameboardCameraSystem->FocusPoint.Value();
  const glm::vec2 middle = MiddleAt(*held_, held_->Target());
  // A building from the storage starts under the finger, any other one above its target tile.
  model_ = std::make_unique<HeldModel>(*root_->Systems, *held_, object(), place.value_or(middle));
  // Keeps a reference to `held_`, so it must be gone before that building is given away or
  // destroyed.
  heldGround_ = std::make_unique<HeldGround>(*root_->ShownBoard, *root_->BuildModeModel, *held_, screen_);
  drag_ = std::make_unique<HeldDrag>(*root_);
  object().add<engine::PickBox>();
  Initialize();
  listen(root_->GameboardModel->GetInventoryObservable(kCoin).Changed, [this] {
    const int32_t coins = root_->GameboardModel->GetInventoryObservable(kCoin).Value();
    // The balance can change often; a refresh is made just when the held building says that the
    // new amount matters.
    if (IsMerging() || !held_ || !held_->NeedsRefresh(coins)) return;
    held_->Refresh();
    refresh();
  });
  // A matching building below may be finished or removed meanwhile.
  listen(root_->GameboardModel->TilesChanged, [this] { hasCityChanged_ = true; });
  // Taps on the board reach the building from here, taps on the building itself through
  // `OnPointerClicked`.
  listen(root_->GameboardInputSystem->OnClick, [this](TileCoordinates tile) { moveToTap(tile); });
  listen(isResting.Changed, [] {
    if (QuestHints* hints = QuestHints::Instance()) hints->SetHints();
  });
  refresh();  // before the bubbles show its numbers
  showBubbles();
  placeFootprint(middle);
  if (held_->IsNew()) GrowIn(object());
}

void MergeHandleViewModel::SetVfxPrefab(const std::string& effect) {
  // The effect is stretched to the footprint, and its height is left alone.
  if (SceneObject* instance = engine::spawn(effect, &object()))
    instance->transform().setLocalScale({held_->Width(), 1, held_->Depth()});
}

void MergeHandleViewModel::showBubbles() {
  const auto screen = screen_.lock();
  const auto spawn = [&](const char* id, const char* name, float height, std::function<bool()> isVisible) {
    SceneObject& anchor = engine::makeObject(name, &object());
    anchor.transform().setLocalPosition({0, height, 0});
    GuitarPick& bubble = GuitarPick::Spawn(id);
    bubble.Owner = object();
    bubble.Follow = anchor;
    if (screen) bubble.SetLayer(*screen);
    bubble.isVisible = std::move(isVisible);
    return &bubble;
  };
  // A building just lifted rests for one frame before the finger drags it: no time to show buttons.
  GuitarPick* tools = spawn("FrostingGuitarPick", "FrostingTarget", 0, [this, restingFrames = 0]() mutable {
    // Counts the checks in a row during which the building rests; any movement starts again at 0.
    // The buttons show from the third one on.
    restingFrames = isResting.Value() && !IsMerging() ? restingFrames + 1 : 0;
    return restingFrames > 2;
  });
  // `placeFootprint` keeps this anchor on the ground while the building floats.
  buttonAnchor_ = tools->Follow;
  if (auto* view = tools->object().below<FrostingToolViewModel>(engine::Search::All)) view->Initialize(*this);
  // A new building gets no merge bubble, so `panel_` stays null and `refresh` has to check it.
  if (held_->IsNew()) return;
  const SceneObject* roof = RoofAnchor(model_->Object().get());
  const float roofHeight = roof ? roof->transform().localPosition().y : 0.5f;
  GuitarPick* merging = spawn("MergingGuitarPick", "MergeTarget", roofHeight,
                              [this] { return isHoveringAndCanMerge.Value() && !IsMerging(); });
  if (auto* view = merging->object().below<MergingToolViewModel>(engine::Search::All))
    view->Initialize(*root_->Systems, *this);
  panel_ = engine::Ref<MergePanelViewModel>(merging->object().below<MergePanelViewModel>(engine::Search::All));
}

// ---- the ground below

void MergeHandleViewModel::refresh() {
  // Once a merge has begun, the ground is gone and there is nothing left to update.
  if (IsMerging() || !heldGround_) return;
  constexpr float kBelowGround = 0.2f, kLeastHeight = 1;
  // The box reaches slightly into the ground, and low buildings get a minimum height so that they
  // can still be touched. A roof at 1.6 gives a height of 1.8 and a centre at 0.7, so the box
  // spans -0.2 to 1.6. A roof at 0.4 counts as 1.
  const float height = std::max(model_->RoofHeight(), kLeastHeight) + kBelowGround;
  auto* box = object().get<engine::PickBox>();
  box->centre = {0, height / 2 - kBelowGround, 0};
  box->size = {static_cast<float>(held_->Width()), height, static_cast<float>(held_->Depth())};
  heldGround_->Refresh();
  // Read after the ground has been refreshed, as that determines the group.
  numMergeTargets.SetValue(heldGround_->GroupSize());
  isHoveringAndCanMerge.SetValue(held_->CanMerge());
  // Separate from `CanMerge`: over a matching building that is too expensive, that one is true
  // while the list of targets is empty.
  canAfford.SetValue(!held_->MergeTargets().empty());
  if (panel_ && held_->CanMerge()) panel_->Initialize(*root_->Systems, *this, held_->Target());
  BuildTipViewModel::Refresh();
  model_->Refresh(*held_);
  // Makes `onUpdate` call `arrive` again, which recomputes the buttons for the new state.
  hasArrived_ = false;
}

// ---- touches

static bool isUnder(const SceneObject& object, glm::vec2 point) {
  // Looks at everything below the point, not just the frontmost object, so a button in front does
  // not hide the building.
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(point, hits);
  return std::ranges::any_of(hits, [&](const engine::Hit& hit) { return hit.object.get() == &object; });
}

void MergeHandleViewModel::OnDragStarted(engine::PointerEvent& event) {
  // With two fingers, one may stay down far from the building after it was returned.
  if (!isInHand() || (drag_->HasStarted() && !isUnder(object(), event.pressPosition))) return;
  // A new drag may report a refusal on the same tile again.
  refusedTile_.reset();
  // The touch that has lifted the building, or taken it from the storage, carries it on. Any other one may still be a
  // tap, also on a button in front of the building.
  const bool carriesOn = !drag_->HasStarted() && event.currentRaycast.object.get() != &object();
  if (carriesOn) isResting.SetValue(false);
  // The press belongs to the storage's button, not to a point on the building, so no press
  // position is passed on.
  if (carriesOn && held_->IsNew()) return drag_->Start(model_->Place(), std::nullopt);
  // On a slow device, the finger has gone on since it lifted the building.
  if (carriesOn) event.pressPosition = root_->GameboardInputSystem->HoldPoint;
  drag_->Start(model_->Place(), event.pressPosition);
}

void MergeHandleViewModel::OnDragMoved(engine::PointerEvent& event) {
  if (!drag_->IsActive() || !drag_->Follows(event)) return;
  isResting.SetValue(false);
  // A further movement shows that the price has been on screen for a while. If the finger lifts
  // right after the movement that reached the tile, the flag stays set and `NeedsConfirmation`
  // asks.
  isPriceUnseen_ = false;
  if (!drag_->Move(*held_, event)) return;
  refresh();
  isPriceUnseen_ = true;  // until the next frame
}

void MergeHandleViewModel::OnDragStopped(engine::PointerEvent&) {
  // `Interrupt` or the end of the hold may have ended the drag before; then there is nothing to
  // do.
  if (!drag_->End()) return;
  // The drop itself is decided in `arrive`, after the model has reached its tile.
  hasArrived_ = false;
  BuildTipViewModel::Refresh();
  const auto touches = engine::input().touches();
  // If the system cancels a touch, the player has not let go on purpose, so the building must not
  // be dropped where it happens to be.
  const bool wasTakenAway = std::ranges::any_of(
      touches, [](const engine::Touch& touch) { return touch.phase == engine::TouchPhase::Cancelled; });
  if (wasTakenAway) Interrupt();
}

// A matching building may be drawn in front of it.
void MergeHandleViewModel::OnPointerClicked(engine::PointerEvent& event) {
  const engine::Ray finger = root_->UIContext->CityCamera->ray(event.position);
  const auto touched = TouchedBuilding(finger, *root_->ShownBoard, *root_->Systems);
  // The tap counts for the other building when that one matches and the held one is not in front
  // of it at this point.
  if (touched && held_->MatchesAt(*touched) && !IsFrontmost(finger, object(), *root_->ShownBoard)) moveToTap(*touched);
}

void MergeHandleViewModel::Interrupt() {
  if (!isInHand()) return;
  const bool waitsForPlayer =
      held_->IsNew() && held_->PutDownOutcome() != HeldBuilding::Outcome::Nothing;  // for the player's tick
  drag_->End();
  // Sent back to its origin, so that `arrive` finds nothing to confirm for a building from the
  // board.
  if (!waitsForPlayer) held_->MoveTo(held_->Origin());
  refresh();
  // A new building may have been offered a place that was out of sight.
  const glm::vec2 middle = MiddleAt(*held_, held_->Target());
  // For a new building the earlier camera position has no meaning, so its own place serves as the
  // focus.
  BringReturnedIntoView(*root_, middle, held_->IsNew() ? middle : focusBefore_);
}

void MergeHandleViewModel::onPaused(bool paused) {
  if (paused) Interrupt();
}

void MergeHandleViewModel::moveToTap(TileCoordinates tile) {
  // A second tap on the current target is not consumed here, and during a drag the finger alone
  // decides.
  if (!isInHand() || drag_->IsActive() || tile == held_->Target()) return;
  root_->GameboardInputSystem->ConsumeClick();
  isResting.SetValue(false);
  refusedTile_.reset();
  // A tap jumps straight to the tile, so the price of a merge there was not shown on the way and a
  // high one must be confirmed.
  isPriceUnseen_ = true;
  held_->MoveTo(tile);
  refresh();
  RaiseAudio("Move");
  const glm::vec2 middle = MiddleAt(*held_, tile);
  root_->ShownBoard->ShowEffect("effects/puff", {middle.x, 0.1f, middle.y});  // marks the new place
}

// ---- each frame

void MergeHandleViewModel::onUpdate() {
  // `held_` is empty once `PlayMerge` has taken the building.
  if (!isInHand() || !held_) return;
  if (std::exchange(hasCityChanged_, false)) {  // once, however many tiles have changed
    held_->Refresh();
    refresh();
  }
  const auto seconds = engine::frameSeconds();
  const glm::vec2 snapped = MiddleAt(*held_, held_->Target());
  const BuildModeModel::SnapRules& rules = root_->BuildModeModel->DragSnappingRules();
  // The order matters: a merge that can be paid for comes before one that cannot, then a swap,
  // then everything else. Each case has its own rule on whether the model snaps to the tile or
  // stays with the finger.
  const bool snaps = !held_->MergeTargets().empty() ? rules.MatchingBuildingCanAfford
                     : held_->CanMerge()            ? rules.MatchingBuildingCannotAfford
                     : held_->CanSwap()             ? rules.NonMatchingBuilding
                                                    : rules.EmptyPlot;
  const bool followsFinger = drag_->IsActive() && !snaps;
  // It comes down to the ground just where nothing lies below it. `isResting` is set in `arrive`,
  // so the building first reaches its tile at hover height and sinks from the next frame on.
  const bool rests = isResting.Value() && !isHoveringAndCanMerge.Value() && !canSwap.Value() && held_->Fits() &&
                     held_->Replaced().empty();
  const float height = rests ? HeldModel::kRestHeight : HeldModel::HoverHeight(root_->UIContext->CityCamera.get());
  const bool isAtTarget = model_->Step(seconds, followsFinger ? drag_->Place() : snapped, followsFinger, height);
  const bool fits = held_->PutDownOutcome() != HeldBuilding::Outcome::Nothing;
  // Over a place that would be refused, the footprint stays below the finger during the drag
  // instead of suggesting a tile.
  placeFootprint(fits || !drag_->IsActive() ? snapped : drag_->Place());
  heldGround_->Lean(seconds);
  // `hasArrived_` limits this to one call per stop; `refresh` and the end of a drag reset it.
  if (isAtTarget && !drag_->IsActive() && !hasArrived_) arrive();
}

void MergeHandleViewModel::placeFootprint(glm::vec2 middle) {
  // Cancels the height of the parent: at 0.7 the anchor is placed at -0.7 and so stays on the
  // ground.
  if (buttonAnchor_) buttonAnchor_->transform().setLocalPosition({0, -transform().localPosition().y, 0});
  heldGround_->SlideTo(middle);
  // The distance between footprint and model, which shrinks to zero as the model arrives.
  const glm::vec2 offset = middle - model_->Place();
  GlobalShaderManager::Instance().SetFootprintOffset({offset.x, 0, offset.y});
  const auto screen = screen_.lock();
  if (!screen) return;
  screen->SetPosition(transform().position());
  screen->SetFootprint(static_cast<int32_t>(held_->Width()), static_cast<int32_t>(held_->Depth()));
}

// Works out what can be done at this place, then either waits for the player or confirms by
// itself. `canSwap` and `shouldCarryTwin_` must be set before the lines that rely on them, partly
// through `NeedsConfirmation`.
void MergeHandleViewModel::arrive() {
  hasArrived_ = true;
  const HeldBuilding::Outcome outcome = held_->PutDownOutcome();
  canSwap.SetValue(outcome == HeldBuilding::Outcome::Swap);
  const bool isOverTwin = held_->CanMerge() && held_->FindRefusal() != Refusal::Lesson;
  canRotate.SetValue(!isOverTwin);  // even if the merge is too expensive
  // Asked for expensive merges alone, since `NeedsConfirmation` ignores the advice below that
  // price.
  shouldCarryTwin_ = costsAtLeast(0) && AdviseMerge(*root_->ProtoDB, *root_->GameboardModel,
                                                    *root_->Systems->CitySimFast, held_->MergeTargets())
                                            .carriesTwin;
  // A cheap merge gets no tick, because it goes ahead without one.
  canConfirm.SetValue(outcome == HeldBuilding::Outcome::Move || NeedsConfirmation());
  canStore.SetValue(held_->Data().ZoneType(*root_->ProtoDB) == ZoneType::FROSTING);
  canCancel.SetValue(!held_->IsNew());
  isResting.SetValue(true);
  const bool isRefused = outcome == HeldBuilding::Outcome::Nothing;
  // A refresh, such as after a change in the city, leads here again; without this check, the same
  // refusal would be shown each time.
  if (isRefused && refusedTile_ == held_->Target()) return;  // already reported
  refusedTile_ = isRefused ? std::optional(held_->Target()) : std::nullopt;
  // A new building waits wherever it could be placed, and also on a bad place if it has not been
  // dragged yet. One from the board waits at home, over a swap and before a merge that needs
  // confirmation. In the other cases, letting go was the decision: a move or cheap merge is
  // carried out, and a bad place is reported.
  const bool waitsForPlayer = held_->IsNew()
                                  ? !isRefused || !drag_->HasStarted()
                                  : held_->Target() == held_->Origin() || canSwap.Value() || NeedsConfirmation();
  if (!waitsForPlayer) ConfirmButton();
}

// Results of costly merges that the player has confirmed: a drag, which shows the price on its way, need not ask again.
static base::PerRun<std::set<std::string>> confirmedCostly;

bool MergeHandleViewModel::costsAtLeast(int32_t coins) const {
  if (!isInHand() || held_->PutDownOutcome() != HeldBuilding::Outcome::Merge) return false;
  // `kHighPriceCoins` is the lower limit, so an argument of 0 asks whether the merge is expensive
  // in absolute terms.
  return held_->MergeCost() >= std::max(kHighPriceCoins, coins);
}

bool MergeHandleViewModel::IsCostly() const {
  // Costly means at least half of the player's coins: with 5000 coins the limit is 2500, or
  // `kHighPriceCoins` if that is higher. A result confirmed earlier no longer counts.
  return costsAtLeast(root_->GameboardModel->GetInventoryObservable(kCoin).Value() / 2) &&
         !confirmedCostly->contains(held_->Data().Building(*root_->ProtoDB).ConstructionData.UpgradeTo);
}

bool MergeHandleViewModel::NeedsConfirmation() const {
  // An unseen price or the advice to carry the twin asks even if the same result has been
  // confirmed before.
  return IsCostly() || ((isPriceUnseen_ || shouldCarryTwin_) && costsAtLeast(0));
}

// ---- results

void MergeHandleViewModel::track(const char* action, const base::OptText& family, int64_t value) const {
  TrackBuildingUse(root_->Systems->Session, held_->Data().Id.value_or(""), action, family, value);
}

// Roads are cheap and quickly laid again.
static bool replacesBuilding(const CitySystems& systems, const HeldBuilding& held) {
  // Another building of the same kind does not count either, nor does anything that costs nothing.
  return std::ranges::any_of(held.Replaced(), [&](const TilePtr& replaced) {
    return replaced->Id != held.Data().Id && replaced->ZoneType(systems.Session.ProtoDB) != ZoneType::ROAD &&
           replaced->Building(systems.Session.ProtoDB)
                   .GetCost(systems.Session.ProtoDB, *systems.GameboardModel->Blob()) > 0;
  });
}

void MergeHandleViewModel::ConfirmButton() {
  if (!isInHand()) return;
  const auto screen = screen_.lock();
  if (!screen) return;
  switch (held_->PutDownOutcome()) {
    case HeldBuilding::Outcome::Nothing: {
      // The price is already shown above the city, and in red over the matching building.
      if (held_->FindRefusal() == Refusal::CannotAfford && MergeOutlook(*root_->Systems).IsHopeless())
        return RaiseAudio("No");
      return ShowRefusal(root_->ShownBoard, held_->Target(), held_->FindRefusal());
    }
    case HeldBuilding::Outcome::Merge:
      return MergeButton();
    // Moves and swaps both end here.
    default:
      // The dialog may outlive this handle, so its answer goes through a reference that can be
      // empty.
      if (replacesBuilding(*root_->Systems, *held_))
        return AskToReplace(NamesOfReplaced(*root_->ProtoDB, *held_), [self = Ref<MergeHandleViewModel>(*this)] {
          if (self) self->replace();
        });
      putDown(*screen);
      screen->Close();
  }
}

void MergeHandleViewModel::replace() {
  const auto screen = screen_.lock();
  // Checked again, because the city or the hand may have changed while the question was open.
  if (!isInHand() || !screen || held_->PutDownOutcome() != HeldBuilding::Outcome::Move) return;
  putDown(*screen);
  screen->Close();
}

void MergeHandleViewModel::MergeButton() {
  const auto screen = screen_.lock();
  if (!isInHand() || !screen || held_->PutDownOutcome() != HeldBuilding::Outcome::Merge) return;
  // Remembered while the building is still in the hand, as the price check gives no result
  // afterwards.
  if (NeedsConfirmation()) confirmedCostly->insert(held_->Data().Building(*root_->ProtoDB).ConstructionData.UpgradeTo);
  // The size of the group has to be read before the ground is released below.
  track("merge", std::to_string(heldGround_->GroupSize()));
  track("apply", {}, heldGround_->GroupSize());
  phase_ = Phase::Merges;
  drag_->End();  // another finger may still carry the building
  isResting.SetValue(false);
  // The ground refers to `held_`, which is handed over to `PlayMerge` just after this, so it must
  // go first.
  heldGround_.reset();
  screen->HideTip();
  root_->ShownBoard->merge.ClearMergeHighlights();
  screen->CarryOut([this](BuildModeModel::Done onDone) {
    PlayMerge(*root_, std::move(held_), model_->Object(), std::move(onDone));
    return true;
  });
  screen->Close();
}

void MergeHandleViewModel::SwapButton() {
  // The bubble may still show the button for a moment after the building has moved on, so the
  // outcome is checked again.
  if (isInHand() && held_->PutDownOutcome() == HeldBuilding::Outcome::Swap) ConfirmButton();
}

// Wait a frame, until the board has changed.
static engine::Routine warnIfCutOff(const CityRoot& root, TileCoordinates tile) {
  co_yield engine::NextFrame{};
  if (IsCutOff(*root.ProtoDB, *root.GameboardModel, tile)) ShowRefusal(root.ShownBoard, tile, "NoRoadYet");
}

// Wait a frame, so that the confirming touch has ended. If the camera has followed the building out of the town, it
// returns before it makes sure that the building is visible, unless the player takes out the next one.
static engine::Routine showPlaced(const CityRoot& root, TileCoordinates tile, float roofHeight) {
  co_yield engine::NextFrame{};
  const glm::vec2 focus = root.GameboardCameraSystem->FocusPoint.Value();
  const int32_t middle = TileCoordinates::At(focus.x, focus.y).index;
  // The camera's focus can lie outside the board or above land that is still locked; both count as
  // out of town.
  const bool isInTown = root.GameboardModel->Has(middle) && root.LandSubdivisionSystem->IsUnlocked(middle);
  if (!isInTown && !root.BuildModeModel->IsBuildPanel.Value()) {
    FillViewWithTown(root);
    co_yield engine::Seconds{1};
  }
  BringIntoView(root, tile, roofHeight, IfFarAway::Go);
}

void MergeHandleViewModel::putDown(MergeController& screen) {
  // Determined once at the start, since ending the preview and adding to the plan can change the
  // outcome.
  const bool swaps = held_->PutDownOutcome() == HeldBuilding::Outcome::Swap;
  if (swaps) {
    const TilePtr other = root_->GameboardModel->Get(held_->Target());
    track("swap", other ? other->Id : base::OptText());
    heldGround_->CancelSwapPreview();  // the rules need the actual board
  } else if (!(held_->Target() == held_->Origin())) {
    track("move");
  }
  phase_ = Phase::Ended;
  // The fall or lowering starts at the height where the building floats now.
  const glm::vec3 from = transform().localPosition();
  const bool returnsHome = !held_->IsNew() && held_->Target() == held_->Origin();
  // Back at home, the board already has a model to lower. Elsewhere the model comes with the plan,
  // so its animation is registered in advance and must precede `AddToPlan` and `Apply`.
  SceneObject* object = returnsHome ? root_->ShownBoard->buildings.GetBuilding(held_->Origin()) : nullptr;
  if (object)
    root_->ShownBoard->buildings.AnimateLowering(held_->Origin(), *object, from);
  else
    root_->ShownBoard->buildings.AnimateNext(held_->Target(),
                                             {.motion = PlacementAnimation::Motion::Fall, .from = from});
  // The other building lands on the place that the held one has left: it falls from a height of
  // 0.5 and starts 0.05 s later.
  if (swaps)
    root_->ShownBoard->buildings.AnimateNext(
        held_->Origin(),
        {.motion = PlacementAnimation::Motion::Fall,
         .from = glm::vec3(MiddleAt(*held_, held_->Origin()).x, 0.5f, MiddleAt(*held_, held_->Origin()).y),
         .delaySeconds = 0.05f});
  held_->AddToPlan();
  // A building that was simply moved is already where the player looked, so the camera is left
  // alone.
  if (held_->IsNew() || swaps) root_->ShownBoard->root.start(showPlaced(*root_, held_->Target(), model_->RoofHeight()));
  screen.Apply(swaps);  // swapped buildings keep their construction progress
  root_->ShownBoard->root.start(warnIfCutOff(*root_, held_->Target()));
  // After a swap, either building may have lost its road, so both places are checked.
  if (swaps) root_->ShownBoard->root.start(warnIfCutOff(*root_, held_->Origin()));
}

// A new building stays if its current place is free. Any other one goes back: only the player may decide that it
// replaces something.
void MergeHandleViewModel::GiveWay() {
  if (!isInHand()) return;
  const auto screen = screen_.lock();
  // An outcome of Move can still replace something, hence the second condition.
  const bool isFree = held_->PutDownOutcome() == HeldBuilding::Outcome::Move && held_->Replaced().empty();
  if (screen && held_->IsNew() && isFree) putDown(*screen);
  // Set in each case, so that a building which was not put down ignores touches until it is
  // destroyed.
  phase_ = Phase::Ended;
  engine::destroy(Ref<SceneObject>(object()));
}

void MergeHandleViewModel::CancelButton() {
  if (!isInHand()) return;
  // `TryClose` destroys this handle if the building came from the board, so nothing may follow
  // that call.
  phase_ = Phase::Ended;
  if (const auto screen = screen_.lock()) screen->TryClose();
}

void MergeHandleViewModel::StoreButton() {
  if (!isInHand()) return;
  // Read from the board, where the building may have gained something since it was lifted. A new
  // one has nothing there and is stored without a question.
  const TilePtr now = held_->IsNew() ? nullptr : root_->GameboardModel->Get(held_->Origin());
  if (!now || !HasSomethingToLose(*now)) return store();
  AskToStore([self = Ref<MergeHandleViewModel>(*this)] {
    if (self) self->store();
  });
}

void MergeHandleViewModel::store() {
  if (!isInHand()) return;
  track("store");
  // A new building does not stand on the board yet, so discarding the plan is enough.
  if (held_->IsNew()) return CancelButton();
  // Picking it up has already removed it from the plan, so the plan is right as it is; only the building below must be
  // restored.
  heldGround_->CancelSwapPreview();
  phase_ = Phase::Ended;
  const auto screen = screen_.lock();
  if (!screen) return;
  screen->Apply();
  screen->Close();
}

void MergeHandleViewModel::RotateButton() {
  if (!isInHand()) return;
  track("rotate");
  RaiseAudio("Move");
  held_->Rotate();
  // Hides the buttons until `arrive` has checked the turned footprint.
  isResting.SetValue(false);
  refresh();
}

void MergeHandleViewModel::onDestroyed() {
  // Another handle may have registered itself before this one is removed. Its drag and the
  // screen's state must then be left alone.
  if (engine::singleton<MergeHandleViewModel>.getUntilRemoved() == this) {
    drag_->End();
    if (const auto screen = screen_.lock()) screen->OnHandEmptied();
  }
  // The bubbles are separate objects with this one as owner, so they have to be removed
  // explicitly.
  GuitarPick::Kill(object());
  heldGround_.reset();
  ViewModelBase::onDestroyed();
}

}  // namespace game
