// Promised names of the city's screens, rows and rules. Several of them may share one class.
#pragma once

#include "game/city/agents/city_sim.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/critters/gameboard_view_critters.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/inspect/building_bubble.h"
#include "game/play/projects/project_books.h"
#include "game/play/tasks/daily_task_text.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/storage_cell.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/doober.h"
#include "game/view/animation/reactions.h"
#include "game/view/life/blips.h"

namespace game::forms {

// ---- rows and their tooltips ----
using InspectMinigameViewModel = InspectRowViewModel;
using InspectHappinessTooltipViewModel = InspectTooltipViewModel;
class InspectInfoTooltipViewModel : public TooltipViewModel {  // a picture without words
 public:
  // The icon is stored before the notification, so a listener that reads GetIcon at once gets the
  // new name. The text sent must equal the getter's name as registered by BINDABLE at the end.
  void SetIcon(std::string icon) {  // always notifies: the picture behind a name may have changed
    icon_ = std::move(icon);
    NotifyPropertyChanged("GetIcon");
  }
  std::string GetIcon() const { return icon_; }

 private:
  std::string icon_;
};

// ---- the store, the tools and daily tasks ----
using StorageHandleViewModel = StorageCellViewModel;
using MergeBarViewModel = BuildTipViewModel;
// Holds nothing itself: each call builds a new TaskText from the task and asks it one question, so
// a changed task shows at the next call.
struct DailyTaskCellViewModel {
  // A null task yields a default TaskText and does not touch the model root, so an empty cell can
  // be asked the same questions. With a task, the root and its ProtoDB must already exist.
  static TaskText of(const DailyTaskData* task) {
    return task ? TaskText(*ModelRoot::Instance().ProtoDB, task) : TaskText();
  }
  static std::string TaskLocKey(const DailyTaskData* task) { return of(task).LocKey(); }
  static int32_t TaskLevel(const DailyTaskData* task) { return of(task).Level(); }
  static int32_t TaskTargetProgress(const DailyTaskData* task) { return of(task).Target(); }
  static sdk::localization::TokenPtr TaskCritterToken(const DailyTaskData* task) { return of(task).Critter(); }
  static sdk::localization::TokenPtr TaskBuildingToken(const DailyTaskData* task) { return of(task).Building(); }
  static sdk::localization::TokenPtr TaskItemToken(const DailyTaskData* task) { return of(task).Item(); }
  static sdk::localization::TokenPtr TaskTypeToken(const DailyTaskData* task) { return of(task).Type(); }
};
struct PopulationInfoDialogController {
  static void Show() { ShowPopulationInfo(); }
};
struct EnhancementDialogTooltipController {
  static constexpr const char* ID = "EnhancementDialogTooltip";
  static void Show(const ProtoProjectSchedule& schedule) { ShowProjectPointsTooltip(schedule); }
  // Hands out the shared event itself, so following it here is the same as following
  // PointsTooltipToggled.
  static base::Event<bool>& TooltipVisible() { return PointsTooltipToggled(); }
};
struct ICollectController {  // what the buttons of a collect dialog call
  // Virtual so that a dialog can be deleted through this interface.
  virtual ~ICollectController() = default;
  virtual void CollectClose() = 0;
  virtual void CollectNormal() = 0;
  virtual void CollectBonus() = 0;
};
struct ZoneTypePrefabPair {  // the colour cell for each kind of building
  game::ZoneType ZoneType = game::ZoneType::EMPTY;
  engine::Ref<engine::SceneObject> ColorCellPrefab;
};

// ---- flying rewards: origin, number and kind ----
// Parameters with values that can be replaced for a while. Arguments left out keep the present value.
class DooberParams : public game::DooberParams {
 public:
  using Object = engine::Ref<engine::SceneObject>;
  // The authored values are copied twice: the base part is the live set that overrides change, and
  // authored_ is the untouched set they are restored from.
  explicit DooberParams(const game::DooberParams& authored) : game::DooberParams(authored), authored_(authored) {}

  // Worked out anew at each call, so a target that moves or is overridden is followed.
  glm::vec3 GetStartTargetPosition() const { return placeOf(StartTarget); }
  glm::vec3 GetEndTargetPosition() const { return placeOf(EndTarget); }
  // A null argument means "leave as is", so this cannot remove a target. Successive calls add up:
  // overriding the start and later only the end keeps both.
  void OverrideTargetingParameters(const Object& start, const Object& end,
                                   const engine::Ref<engine::Animator>& animator, const base::OptText& trigger) {
    if (start) StartTarget = start;
    if (end) EndTarget = end;
    if (animator) EndTargetAnimator = animator;
    if (trigger) TriggerNameToSendToEndTarget = *trigger;
  }
  // Restores the four targeting fields only; spawn overrides stay until they are cleared
  // separately.
  void ClearTargetingParameterOverrides() {
    StartTarget = authored_.StartTarget;
    EndTarget = authored_.EndTarget;
    EndTargetAnimator = authored_.EndTargetAnimator;
    TriggerNameToSendToEndTarget = authored_.TriggerNameToSendToEndTarget;
  }
  // An omitted value keeps the present one, which may be an earlier override and not the authored
  // value. With 10 to spawn and 2 at once, a call with just 6 gives 6 and still 2 at once. A given
  // zero counts as a value and is applied.
  void OverrideSpawnParameters(std::optional<int32_t> all, std::optional<int32_t> atOnce = {},
                               std::optional<float> delay = {}, std::optional<DooberSpawnPattern> pattern = {},
                               std::optional<float> radius = {}) {
    NumDoobersToSpawn = all.value_or(NumDoobersToSpawn);
    DoobersPerSpawn = atOnce.value_or(DoobersPerSpawn);
    DelayBetweenSpawns = delay.value_or(DelayBetweenSpawns);
    SpawnPattern = pattern.value_or(SpawnPattern);
    PatternParam1 = radius.value_or(PatternParam1);
  }
  void ClearSpawnParameterOverrides() {
    // All five are passed, so none can fall back to its present value. A field added to the
    // override has to be added here too, or it would survive the clearing.
    OverrideSpawnParameters(authored_.NumDoobersToSpawn, authored_.DoobersPerSpawn, authored_.DelayBetweenSpawns,
                            authored_.SpawnPattern, authored_.PatternParam1);
  }

 private:
  // A missing target gives the zero point, so callers get a position either way and cannot tell
  // the two cases apart.
  static glm::vec3 placeOf(const Object& target) { return target ? PositionOnInterface(*target) : glm::vec3(0); }
  // Being const, it rules out assigning one DooberParams to another; copy construction still works
  // and carries the authored values along with the overrides.
  const game::DooberParams authored_;
};
using IDooberTargetingParameters = DooberParams;
using DooberTargetingParameters = DooberParams;
using DooberRuntimeTargetingParameters = DooberParams;
using IDooberSpawnParameters = DooberParams;
using DooberSpawnParameters = DooberParams;
using DooberRuntimeSpawnParameters = DooberParams;
using DooberTypeParameters = DooberParams;

// ---- cars and citizens ----
using CitySimBase = game::CitySim;
using ICityAgent = Agent;
using IBlipQueue = BlipQueue;
struct ICityAgentView {  // an agent and its object in the scene
  std::shared_ptr<Agent> Model;
  engine::Ref<engine::SceneObject> SceneObject;
  // The object is dereferenced untested, so SceneObject must be set before this is called.
  BlipQueue& Blips() const { return BlipQueue::Of(*SceneObject); }
};
using RouteWaypoint = Route::Waypoint;
using RouteStop = Route::Stop;
using IdOffsetPair = ParkSpot;
struct Animations {
  static engine::Routine ScaleAndFlashReact(engine::Ref<engine::SceneObject> object, float duration, float scaleMult) {
    // The game:: prefix is needed: without it the name would find this very function, which would
    // then call itself without end.
    return game::ScaleAndFlashReact(std::move(object), duration, scaleMult);
  }
  static engine::Routine FlashReact(engine::Ref<engine::SceneObject> object, float duration) {
    // Qualified for the same reason as above.
    return game::FlashReact(std::move(object), duration);
  }
};

// ---- rules of projects and tiles ----
using ProtoProjectScheduleExtensions = ProjectMonitoringSystem;
using ProtoProjectExtensions = ProjectMonitoringSystem;
struct TileCoordinatesExtensions {
  // The ground lies in x and z, so height plays no part: points above one another fall on the same
  // tile.
  static TileCoordinates ToTileCoordinates(float x, float /*y*/, float z) { return TileCoordinates::At(x, z); }
  static TileCoordinates ToTileCoordinates(const engine::Transform& transform) {
    const glm::vec3 place = transform.position();
    return ToTileCoordinates(place.x, place.y, place.z);
  }
};

}  // namespace game::forms

// Registers the getter under the name that SetIcon sends, so renaming it means changing both
// places.
BINDABLE(forms::InspectInfoTooltipViewModel, TooltipViewModel, GetIcon);
